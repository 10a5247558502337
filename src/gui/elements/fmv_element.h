#pragma once

#include "gui/elements/image_element.h"

namespace Kovra
{
/// A film on a picture, from when the page opens until it closes. It stops while the element is hidden.
class FMVElement final : public ImageElement
{
public:
    FMVElement() : ImageElement(GUIType::FMV) { mIsRenderTarget = true; }
    ~FMVElement() override;

    void DrawContent(u32 drawMask, const Rect &rect) override;
    void Update(f32 seconds) override;
    bool OnShow(const GUIEvent &event) override;
    bool OnHide(const GUIEvent &event) override;
    void Read(Stream &stream, u32 version) override;
    void Write(Stream &stream) const override;
    void CopyFrom(const GUIObject &source) override;

    /// After any of the following has changed.
    void RebindMovie();
    bool IsPlaying() const { return mIsPlaying; }

    DynamicString mMovieName;
    u32 mAudioTrack = 0;
    bool mHasSound = true;
    bool mIsLooped = false;
    bool mDecoderOption = false;
    u32 mSoundCategory = 0;

private:
    void StopMovie();

    i32 mMovie = -1;
    bool mIsWanted = false;
    bool mIsPlaying = false;
};

/// What the GUI wants from films. Their owner sets it; without it films are not shown.
struct MovieElementHooks
{
    /// Into the element's texture. Returns the film's number, or -1.
    i32 (*mRegister)(const FMVElement &element) = nullptr;
    void (*mUnregister)(i32 movie) = nullptr;
    /// Each frame in which it is wanted: starts it and keeps it going. False while it doesn't play.
    bool (*mKeepPlaying)(i32 movie) = nullptr;
    void (*mStop)(i32 movie) = nullptr;
};
extern MovieElementHooks gMovieElementHooks;
}
