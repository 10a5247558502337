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

void FMVElement::Read(Stream &stream, u32 version)
{
    GUIElement::Read(stream, version);
    mTextureRect.mMin = ReadVector2(stream);
    mTextureRect.mMax = ReadVector2(stream);
    char name[256];
    ReadStreamU32(stream); // the hash of the name behind it
    ReadStreamString(stream, name, sizeof(name));
    SetImageTexture(name, true);
    mAngle = ReadStreamF32(stream);
    ReadStreamString(stream, mMovieName);
    mAudioTrack = ReadStreamU32(stream);
    mHasSound = ReadStreamBool(stream);
    mIsLooped = ReadStreamBool(stream);
    if (version >= 1)
    {
        mDecoderOption = ReadStreamBool(stream);
    }
    if (version >= 2)
    {
        mSoundCategory = ReadStreamU32(stream);
    }
    ReadChildObjects(stream, *this);
    RebindMovie();
}

void FMVElement::Write(Stream &stream) const
{
    GUIElement::Write(stream);
    WriteVector2(stream, mTextureRect.mMin);
    WriteVector2(stream, mTextureRect.mMax);
    const char *name = GetTextureName(mTexture);
    WriteStreamU32(stream, HashNameNoExtension(name));
    WriteStreamString(stream, name ? name : "");
    WriteStreamF32(stream, mAngle);
    WriteStreamString(stream, mMovieName.GetText() ? mMovieName.GetText() : "");
    WriteStreamU32(stream, mAudioTrack);
    WriteStreamBool(stream, mHasSound);
    WriteStreamBool(stream, mIsLooped);
    WriteStreamBool(stream, mDecoderOption);
    WriteStreamU32(stream, mSoundCategory);
    WriteChildObjects(stream, *this);
}
}
