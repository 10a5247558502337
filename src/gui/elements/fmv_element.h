#pragma once

#include "gui/elements/image_element.h"

namespace Kovra
{
/// A movie on a picture. It plays from when the page opens until it closes, and stops while the element is hidden.
class FMVElement final : public ImageElement
{
public:
    FMVElement() : ImageElement(GUIType::FMV) { mIsRenderTarget = true; }
    ~FMVElement() override;

    void DrawContent(u32 drawMask, const Rect &rect) override;
    void Update(f32 seconds) override;
    bool OnShow(const GUIEvent &event) override;
    bool OnHide(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;

    /// Call it after changing any of the following.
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

/// Functions that play movies. Their owner sets them; without them movies aren't shown.
struct MovieElementHooks
{
    /// Registers a movie that is played into the element's texture. Returns its number, or -1.
    i32 (*mRegister)(const FMVElement &element) = nullptr;
    void (*mUnregister)(i32 movie) = nullptr;
    /// Called in each frame in which the movie should play: starts it and keeps it going. Returns false while it isn't
    /// playing.
    bool (*mKeepPlaying)(i32 movie) = nullptr;
    void (*mStop)(i32 movie) = nullptr;
};
extern MovieElementHooks gMovieElementHooks;
}
