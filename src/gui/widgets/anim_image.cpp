#include "gui/widgets/anim_image.h"

#include "core/streams/maths_io.h"
#include "core/text/name_hash.h"
#include "gui/core/object_records.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/elements/draw_overrides.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kMostFrameSources = 8;
static constexpr u32 kMostAnimations = 4;

/// The frames hold textures that its pictures have brought.
bool AnimImage::AddChild(GUIObject *child)
{
    return child->GetGUIObjectType() == GUIType::Image && GUIWidget::AddChild(child);
}

void AnimImage::StartAnimation(u32 animation, PlayMode mode, u16 loops, bool isBackwards)
{
    if (animation >= mAnimations.GetCount() || mAnimations[animation].mFrames.IsEmpty())
    {
        return;
    }
    mCurrentAnimation = static_cast<i32>(animation);
    mCurrentFrame = isBackwards ? mAnimations[animation].mFrames.GetCount() - 1 : 0;
    mFrameTimer = 0;
    mPlayMode = loops > 0 || mode == PlayMode::Once ? mode : PlayMode::Stopped;
    mLoopsLeft = loops;
    mIsBackwards = isBackwards;
    mIsReturning = false;
}

bool AnimImage::OnValueReport(const GUIEvent &event)
{
    if (event.mSource == GetId() || event.mType != GUIType::AnimImage)
    {
        return true;
    }
    const u32 mode = event.mValue >> 8 & 0xFF;
    const u16 loops = event.mValue >> 16 & 0xFF;
    if (event.mSubKind == Stop)
    {
        StopAnimation();
    }
    else if (event.mSubKind == Play || event.mSubKind == PlayBackwards)
    {
        StartAnimation(event.mValue & 0xFF,
                       mode <= u32(PlayMode::PingPong) ? static_cast<PlayMode>(mode) : PlayMode::Stopped,
                       loops == 0xFF ? kEndless : loops,
                       event.mSubKind == PlayBackwards);
    }
    return true;
}

bool AnimImage::CountLoop()
{
    mLoopsLeft -= mLoopsLeft != kEndless && mLoopsLeft > 0;
    if (mLoopsLeft == 0)
    {
        StopAnimation();
    }
    return mLoopsLeft > 0;
}

void AnimImage::StepLoop(u32 frames)
{
    const u32 last = mIsBackwards ? 0 : frames - 1;
    if (mCurrentFrame != last)
    {
        mCurrentFrame += mIsBackwards ? -1 : 1;
    }
    else if (CountLoop())
    {
        mCurrentFrame = frames - 1 - last;
    }
}

void AnimImage::StepPingPong(u32 frames)
{
    const u32 start = mIsBackwards ? frames - 1 : 0;
    const u32 turn = frames - 1 - start;
    if (frames > 1)
    {
        mCurrentFrame += mIsBackwards != mIsReturning ? -1 : 1;
    }
    if (mCurrentFrame == turn && !mIsReturning)
    {
        mIsReturning = true;
    }
    else if (mCurrentFrame == start && mIsReturning)
    {
        mIsReturning = false;
        CountLoop();
    }
}

void AnimImage::StepFrame(const Animation &animation)
{
    const u32 frames = animation.mFrames.GetCount();
    switch (mPlayMode)
    {
    case PlayMode::Once:
        mLoopsLeft = 1;
        StepLoop(frames);
        break;
    case PlayMode::Loop:
        StepLoop(frames);
        break;
    case PlayMode::PingPong:
        StepPingPong(frames);
        break;
    case PlayMode::Stopped:
        break;
    }
}

void AnimImage::Update(f32 seconds)
{
    GUIWidget::Update(seconds);
    if (!(mSpeed > 0) || mCurrentAnimation < 0 || mPlayMode == PlayMode::Stopped)
    {
        return;
    }
    constexpr f32 kMostFrames = 1000; // in one update, whatever the data says
    const Animation &animation = mAnimations[mCurrentAnimation];
    mFrameTimer = std::min(mFrameTimer + seconds * mSpeed * static_cast<f32>(animation.mFrameRate), kMostFrames);
    for (; mFrameTimer > 1; --mFrameTimer)
    {
        StepFrame(animation);
    }
}

void AnimImage::Draw(u32)
{
    if (IsFullyHidden() || mCurrentAnimation < 0)
    {
        return;
    }
    const u32 place = mAnimations[mCurrentAnimation].mFrames[mCurrentFrame];
    if (place >= mFrameSources.GetCount())
    {
        return;
    }
    const FrameSource &source = mFrameSources[place];
    const Vector2 scale = GetPixelsPerUnit();
    OverlayQuad quad{.mColours = {PackColourARGB(mColour)},
                     .mTexture = source.mTexture,
                     .mBlendMode = static_cast<BlendMode>(mBlendMode)};
    SetOverlayQuadRect(quad,
                       mRect.mMin.x + source.mPosition.x * scale.x - 0.5f,
                       mRect.mMin.y + source.mPosition.y * scale.y - 0.5f,
                       source.mSize.x * scale.x,
                       source.mSize.y * scale.y);
    const Vector2 part = source.mTextureRect.mMax - source.mTextureRect.mMin;
    SetOverlayQuadUV(quad, source.mTextureRect.mMin.x, source.mTextureRect.mMin.y, part.x, part.y);
    SubmitOverlayQuad(quad);
}

void AnimImage::CopyFrom(const GUIObject &source)
{
    GUIWidget::CopyFrom(source);
    if (&source == this || source.GetGUIObjectType() != GUIType::AnimImage)
    {
        return;
    }
    const AnimImage &image = static_cast<const AnimImage &>(source);
    mSpeed = image.mSpeed;
    mCurrentAnimation = -1;
    mAnimations.ClearBuffer();
    for (const Animation &animation : image.mAnimations)
    {
        Animation copy;
        copy.mFrameRate = animation.mFrameRate;
        if (copy.mFrames.CopyArray(animation.mFrames))
        {
            mAnimations.GrowAndAppend(std::move(copy));
        }
    }
    if (!mFrameSources.CopyArray(image.mFrameSources))
    {
        mFrameSources.ClearBuffer();
    }
}

static void TransferFields(RecordFields &fields, const AnimImage::FrameSource &source)
{
    const char *name = GetTextureName(source.mTexture);
    fields.Value(HashNameNoExtension(name));
    fields.Text(name, [&](const char *read) { fields.Set(source.mTexture, AcquireTextureIndex(read)); });
    fields(source.mTextureRect.mMin, source.mTextureRect.mMax, source.mPosition, source.mSize);
}

static void TransferFields(RecordFields &fields, const AnimImage::Animation &animation)
{
    const u16 count = static_cast<u16>(animation.mFrames.GetCount());
    fields(animation.mFrameRate);
    const u16 capacity = fields.Value(count);
    fields.Elements(fields.Value(count), animation.mFrames);
    if (fields.IsReading())
    {
        fields.Edit(animation.mFrames).TruncateArray(capacity);
    }
}

void AnimImage::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    fields(mFrameSources, mAnimations);
    if (fields.IsReading())
    {
        fields.Edit(mFrameSources).TruncateArray(kMostFrameSources);
        fields.Edit(mAnimations).TruncateArray(kMostAnimations);
    }
}
}
