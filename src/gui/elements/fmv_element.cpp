#include "gui/elements/fmv_element.h"

#include "core/streams/maths_io.h"
#include "core/text/name_hash.h"
#include "gui/core/object_records.h"
#include "resources/textures/texture_views.h"

namespace Kovra
{
MovieElementHooks gMovieElementHooks;

FMVElement::~FMVElement()
{
    StopMovie();
    if (mMovie != -1 && gMovieElementHooks.mUnregister)
    {
        gMovieElementHooks.mUnregister(mMovie);
    }
}

void FMVElement::RebindMovie()
{
    StopMovie();
    if (mMovie != -1 && gMovieElementHooks.mUnregister)
    {
        gMovieElementHooks.mUnregister(mMovie);
    }
    const bool isComplete = mTexture != kNoTexture && !mMovieName.IsEmpty();
    mMovie = isComplete && gMovieElementHooks.mRegister ? gMovieElementHooks.mRegister(*this) : -1;
}

void FMVElement::StopMovie()
{
    if (mIsPlaying && gMovieElementHooks.mStop)
    {
        gMovieElementHooks.mStop(mMovie);
    }
    mIsPlaying = false;
}

void FMVElement::Update(f32 seconds)
{
    ImageElement::Update(seconds);
    if (IsHidden() || IsFullyHidden() || !mIsWanted)
    {
        return StopMovie();
    }
    mIsPlaying = mMovie != -1 && gMovieElementHooks.mKeepPlaying && gMovieElementHooks.mKeepPlaying(mMovie);
}

void FMVElement::DrawContent(u32 drawMask, const Rect &rect)
{
    if (mMovie != -1 && GetTexture(mTexture) != GetDefaultTexture()) // not before its first picture
    {
        ImageElement::DrawContent(drawMask, rect);
    }
}

bool FMVElement::OnShow(const GUIEvent &)
{
    mIsWanted = true;
    return true;
}

bool FMVElement::OnHide(const GUIEvent &)
{
    mIsWanted = false;
    StopMovie();
    return true;
}

void FMVElement::CopyFrom(const GUIObject &source)
{
    ImageElement::CopyFrom(source);
    if (&source == this || source.GetGUIObjectType() != GUIType::FMV)
    {
        return;
    }
    const FMVElement &element = static_cast<const FMVElement &>(source);
    mMovieName.AssignText(element.mMovieName.GetText());
    mAudioTrack = element.mAudioTrack;
    mHasSound = element.mHasSound;
    mIsLooped = element.mIsLooped;
    mDecoderOption = element.mDecoderOption;
    mSoundCategory = element.mSoundCategory;
    RebindMovie();
}

void FMVElement::TransferFields(RecordFields &fields, u32 version) const
{
    GUIElement::TransferFields(fields, version);
    fields(mTextureRect.mMin, mTextureRect.mMax);
    const char *name = GetTextureName(mTexture);
    fields.Value(HashNameNoExtension(name));
    fields.Text(name, [&](const char *read) { fields.Edit(*this).SetImageTexture(read, true); });
    fields(mAngle);
    fields.Text(mMovieName.GetText(), [&](const char *read) { fields.Edit(mMovieName).AssignText(read); });
    fields(mAudioTrack, mHasSound, mIsLooped);
    fields.If(version >= 1, mDecoderOption);
    fields.If(version >= 2, mSoundCategory);
    TransferChildren(fields, *this);
    if (fields.IsReading())
    {
        fields.Edit(*this).RebindMovie();
    }
}
}
