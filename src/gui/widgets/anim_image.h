#pragma once

#include "gui/widgets/gui_widget.h"

namespace Kovra
{
/// A picture that is animated frame by frame. Value reports start and stop its animations.
class AnimImage final : public GUIWidget
{
public:
    enum class PlayMode : u8
    {
        Stopped,
        Once,
        Loop,
        PingPong
    };

    /// Sub-kinds of value reports. The value holds the animation in its lowest byte, then the play mode and the number
    /// of loops, 255 for endless ones.
    enum Request : u16
    {
        Play = 1,
        PlayBackwards = 2, // from the last frame
        Stop = 3
    };

    static constexpr u16 kEndless = 0xFFFF;

    struct FrameSource
    {
        i32 mTexture = -1;
        Rect mTextureRect;
        Vector2 mPosition; // designed units, from the widget's corner
        Vector2 mSize;
    };

    struct Animation
    {
        u32 mFrameRate = 0;        // frames per second
        DynamicArray<u32> mFrames; // indices in mFrameSources; others show nothing
    };

    AnimImage() : GUIWidget(GUIType::AnimImage) {}

    void Draw(u32 stateMask) override;
    void Update(f32 seconds) override;
    bool AddChild(GUIObject *child) override;
    bool OnValueReport(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;

    /// Does nothing for an animation without frames.
    void StartAnimation(u32 animation, PlayMode mode, u16 loops, bool isBackwards);
    void StopAnimation() { mPlayMode = PlayMode::Stopped; }
    u32 GetCurrentFrame() const { return mCurrentFrame; }

    f32 mSpeed = 1; // factor; 0: stands still
    DynamicArray<FrameSource> mFrameSources;
    DynamicArray<Animation> mAnimations;

private:
    void StepFrame(const Animation &animation);
    void StepLoop(u32 frames);
    void StepPingPong(u32 frames);
    /// Returns false after the last loop.
    bool CountLoop();

    i32 mCurrentAnimation = -1;
    u32 mCurrentFrame = 0;
    f32 mFrameTimer = 0;
    PlayMode mPlayMode = PlayMode::Stopped;
    bool mIsBackwards = false;
    bool mIsReturning = false; // ping-pong
    u16 mLoopsLeft = 0;
};
}
