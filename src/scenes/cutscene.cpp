#include "scenes/cutscene.h"

#include "audio/dialogue/subtitles.h"
#include "audio/engine/sound_voice.h"
#include "audio/mixer/categories.h"
#include "audio/mixer/mixer_states.h"
#include "audio/music/music.h"
#include "core/console/print.h"
#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "frontend/screens/pause_menu.h"
#include "gui/draw2d/captions.h"
#include "platform/graphics/triangle_count.h"
#include "render/screen/layers/motion_blur.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "scenes/cutscene_character.h"
#include "scenes/cutscene_event.h"
#include "scenes/cutscene_registry.h"
#include "scenes/scene_objects.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace Kovra
{
// Names

i32 SceneNames::Add(const char *name)
{
    if (!name || !name[0])
    {
        return kNone;
    }
    for (u32 i = 0; i < mNames.GetCount(); ++i)
    {
        if (mNames[i].GetText() && std::strcmp(mNames[i].GetText(), name) == 0)
        {
            return static_cast<i32>(i);
        }
    }
    return mNames.GrowAndAppend(DynamicString(name)) ? static_cast<i32>(mNames.GetCount()) - 1 : kNone;
}

const char *SceneNames::Find(i32 number) const
{
    if (number == kNone || mNames.IsEmpty())
    {
        return nullptr;
    }
    const DynamicString &name = mNames[u32(number) < mNames.GetCount() ? u32(number) : 0];
    return name.IsEmpty() ? nullptr : name.GetText();
}

void SceneNames::Read(Stream &stream)
{
    constexpr u32 kLeastEntry = 8, kMostNames = 4096;
    const u32 count = ReadStreamCount(stream, kLeastEntry);
    const u32 largest = ReadStreamU32(stream);
    if (count > 0 && largest >= kMostNames)
    {
        return stream.Fail("a number of a name is too large");
    }
    while (count > 0 && mNames.GetCount() <= largest && mNames.GrowAndAppend(DynamicString()))
    {
    }
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        const u32 number = ReadStreamU32(stream);
        DynamicString name;
        ReadStreamString(stream, name);
        if (number >= mNames.GetCount())
        {
            return stream.Fail("a name has a number beyond the largest one");
        }
        mNames[number] = std::move(name);
    }
}

void SceneNames::Write(Stream &stream) const
{
    const u32 count = mNames.GetCount();
    WriteStreamU32(stream, count);
    WriteStreamU32(stream, count > 0 ? count - 1 : 0);
    for (u32 i = 0; i < count; ++i)
    {
        WriteStreamU32(stream, i);
        WriteStreamString(stream, mNames[i].GetText());
    }
}

// Statistics

void CutsceneFrameStats::CountFrame()
{
    const u32 triangles = GetFrameTriangles();
    const f32 rate = gFrameTimer.mFrameRate;
    mLeastFrameRate = mFrames == 0 ? rate : std::min(mLeastFrameRate, rate);
    mFrameRateSum += rate;
    mMostTriangles = std::max(mMostTriangles, triangles);
    mTriangles += triangles;
    ++mFrames;
}

void CutsceneFrameStats::Print(const char *scene) const
{
    const u32 frames = std::max(mFrames, 1u);
    ConsolePrint(u"Cutscene '%s' finished. Average FPS: %.1f. Min FPS: %.1f. Max tris: %u. Avg tris: %u.",
                 scene,
                 mFrameRateSum / static_cast<f32>(frames),
                 mLeastFrameRate,
                 mMostTriangles,
                 static_cast<u32>(mTriangles / frames));
}

void CutsceneObject::EnableStatistics(bool on)
{
    mStatistics = {};
    mStatistics.mIsActive = on;
}

// Its course

CutsceneObject::~CutsceneObject()
{
    Stop();
    for (CutsceneEvent *event : mEvents)
    {
        delete event;
    }
    for (CutsceneSceneObject *object : mObjects)
    {
        delete object;
    }
}

bool CutsceneObject::HoldsCamera() const
{
    const auto isCamera = [](const CutsceneSceneObject *object) { return object->IsCamera(); };
    return !(mFlags & HasNoView) && std::any_of(mObjects.begin(), mObjects.end(), isCamera);
}

void CutsceneObject::Start(bool updateNow)
{
    if (!mIsPlaying && HoldsCamera())
    {
        ResetSubtitle(); // of the game, which stands back now
    }
    Stop();
    mIsPlaying = true;
    mHasUpdated = false;
    mChangesLevel = true;
    mTime = 0;
    mStartFrame = ~0u;
    mCaption = {};
    mCamera = nullptr;
    for (CutsceneSceneObject *object : mObjects)
    {
        object->Begin();
    }
    for (CutsceneSceneObject *object : mObjects)
    {
        object->BeginItems();
    }
    mIsCounted = HoldsCamera();
    if (mIsCounted)
    {
        CountCameraCutscene(1);
    }
    if (mFlags & LastsAsItsTracks)
    {
        mDuration = 0;
        for (const CutsceneSceneObject *object : mObjects)
        {
            const DynamicArray<CutsceneTrack *> &tracks = object->mTracks.mTracks;
            mDuration = tracks.IsEmpty() ? mDuration : std::max(mDuration, tracks[tracks.GetCount() - 1]->GetEnd());
        }
    }
    for (CutsceneEvent *event : mEvents)
    {
        event->Reset();
    }
    PushMixerState(mMixerState);
    if (!mSoundtrack.IsEmpty() && !(mFlags & KeepsMusic))
    {
        StopMusic();
    }
    StartSoundtrack(0);
    mWaitsForSoundtrack = true;
    if (mStartTime != 0)
    {
        Seek(mStartTime);
    }
    else if (updateNow)
    {
        Update(kFrameTime);
        mStartFrame = gFrameTimer.mFrameCounter;
    }
}

void CutsceneObject::Stop()
{
    if (!std::exchange(mIsPlaying, false))
    {
        return;
    }
    for (CutsceneEvent *event : mEvents)
    {
        event->Stop();
    }
    for (CutsceneSceneObject *object : mObjects)
    {
        object->End();
    }
    ReleaseVoice(std::exchange(mSoundtrackVoice, kNoVoice));
    mIsSoundtrackPending = false;
    PushMixerState(0);
    ApplyCameraDepthRange(-1, -1);
    mCamera = nullptr;
    if (std::exchange(mIsCounted, false))
    {
        CountCameraCutscene(-1);
    }
    if (std::exchange(mStatistics.mIsActive, false))
    {
        mStatistics.Print(mName.GetText());
    }
}

void CutsceneObject::FireFinishLinks()
{
    if (RunsEntities() && mChangesLevel)
    {
        FireLinkSet(mFinishLinks, mLinkEntity);
    }
}

void CutsceneObject::Seek(f32 time)
{
    if (!mIsPlaying)
    {
        return;
    }
    if (time < mTime)
    {
        const f32 startTime = std::exchange(mStartTime, 0.0f);
        Start(false);
        mStartTime = startTime;
    }
    constexpr f32 kMoment = 1; // seconds by which its sound may be late
    const f32 jump = time - mTime;
    mIsSeeking = true;
    Update(jump);
    mIsSeeking = false;
    if (mIsPlaying && jump > kMoment)
    {
        StartSoundtrack(mTime);
        mWaitsForSoundtrack = false; // others may be there already
    }
}

void CutsceneObject::Skip()
{
    if (!mIsPlaying)
    {
        return;
    }
    if (mDuration > 0 && !(mFlags & Loops))
    {
        Seek(mDuration + 1);
    }
    if (mIsPlaying)
    {
        Stop();
        FireFinishLinks();
    }
}

/// Restarts a loop. Its characters then catch up from the start to the present time.
void CutsceneObject::WrapAround(f32 &dt)
{
    const f32 loopStart = mFlags & LoopsFromStart ? std::min(mStartTime, mDuration) : 0;
    const f32 length = mDuration - loopStart;
    const f32 time = length > 0 ? loopStart + std::fmod(mTime - loopStart, length) : loopStart;
    const f32 startTime = std::exchange(mStartTime, 0.0f);
    Start(false);
    mStartTime = startTime;
    mTime = dt = time;
}

void CutsceneObject::Update(f32 dt)
{
    if (!mIsPlaying || (dt < 0 && mStartFrame == gFrameTimer.mFrameCounter))
    {
        return;
    }
    const bool isHeld = !FollowSoundtrack();
    if (!(mFlags & Loops) && mDuration != 0 && mTime == mDuration)
    {
        Stop();
        FireFinishLinks();
        return;
    }
    if (dt < 0)
    {
        const bool isPaused = (mFlags & WaitsForPages) && IsGamePaused();
        dt = !(mFlags & InRealTime) ? gFrameTimer.mScaledFrameTime : isPaused ? 0 : gFrameTimer.mFrameTime;
    }
    dt = isHeld ? 0 : dt;
    mTime += dt;
    if (mDuration != 0 && mTime >= mDuration)
    {
        if (mFlags & Loops)
        {
            WrapAround(dt);
        }
        else
        {
            dt = std::max(dt - (mTime - mDuration), 0.0f);
            mTime = mDuration;
        }
    }
    // An event may end the scene, because links can do anything.
    for (u32 i = 0; i < mEvents.GetCount() && mIsPlaying; ++i)
    {
        mEvents[i]->Step();
    }
    for (u32 i = 0; i < mObjects.GetCount() && mIsPlaying; ++i)
    {
        mObjects[i]->Update(dt);
    }
    if (mStatistics.mIsActive)
    {
        mStatistics.CountFrame();
    }
    mHasUpdated = true;
}

// Sound

void CutsceneObject::PushMixerState(NameHash state)
{
    if (state == mPushedMixerState)
    {
        return;
    }
    if (const NameHash before = std::exchange(mPushedMixerState, 0u))
    {
        ReleaseMixerState(before);
    }
    if (state != 0 && state != kDefaultMixerState && HoldMixerState(state))
    {
        mPushedMixerState = state;
    }
}

static const SoundCategory *FindSceneCategory()
{
    constexpr NameHash kAnyCategory = 0xBF8D2A62;
    const SoundCategory *category = FindCategory(DefaultCutsceneCategory());
    return category ? category : FindCategory(kAnyCategory);
}

void CutsceneObject::StartSoundtrack(f32 time)
{
    if (mSoundtrack.IsEmpty())
    {
        return;
    }
    ReleaseVoice(std::exchange(mSoundtrackVoice, kNoVoice));
    mSoundtrackVoice = CreateStreamedVoice(HashName(mSoundtrack.GetText()), false, false, time, 0);
    if (SoundVoice *voice = GetSoundVoice(mSoundtrackVoice))
    {
        const SoundCategory *category = FindSceneCategory();
        voice->SetFollowsTimeScale(!CategoryIgnoresTimeScale(category));
        voice->SetEnvironmentSend(GetCategoryEnvironmentSend(category));
        mIsSoundtrackPending = true;
    }
}

bool CutsceneObject::FollowSoundtrack()
{
    SoundVoice *voice = GetSoundVoice(mSoundtrackVoice);
    if (!voice)
    {
        mSoundtrackVoice = kNoVoice;
        mIsSoundtrackPending = false;
        return true;
    }
    voice->SetVoiceVolume(mSoundtrackVolume * GetCategoryVolume(FindSceneCategory()));
    const bool isHeld = mIsSoundtrackPending && !mIsSeeking;
    if (isHeld && mHasUpdated && !voice->IsNotLive())
    {
        voice->Play();
        mIsSoundtrackPending = false;
    }
    return !isHeld || !mWaitsForSoundtrack;
}

// Its people

CutsceneSceneObject *CutsceneObject::FindObject(const char *name) const
{
    for (CutsceneSceneObject *object : mObjects)
    {
        if (name && name[0] && HashName(object->mName.GetText()) == HashName(name))
        {
            return object;
        }
    }
    return nullptr;
}

bool CutsceneObject::SetCurrentCamera(CutsceneCamera &camera)
{
    if (mIsPlaying && std::exchange(mCamera, &camera) != &camera && TakesView())
    {
        ResetMotionBlur(); // a cut
    }
    return mIsPlaying;
}

bool CutsceneObject::SetCurrentCameraByName(NameHash name)
{
    for (CutsceneSceneObject *object : mObjects)
    {
        if (CutsceneCamera *camera = object->AsCamera(); camera && HashName(camera->mName.GetText()) == name)
        {
            return SetCurrentCamera(*camera);
        }
    }
    return false;
}

void CutsceneObject::SubmitForDrawing()
{
    for (CutsceneSceneObject *object : mObjects)
    {
        object->SubmitForDrawing();
    }
}

void CutsceneObject::AddShadows()
{
    for (CutsceneSceneObject *object : mObjects)
    {
        object->AddShadows();
    }
}

void CutsceneObject::SetCaption(NameHash text, f32 endTime)
{
    mCaption = {text, mTime, endTime};
}

void CutsceneObject::DrawCaption() const
{
    const char16_t *text = mCaption.mText != 0 && mTime <= mCaption.mEnd
                               ? FindText(HashName(Names::kSpokenTexts), mCaption.mText)
                               : nullptr;
    if (text)
    {
        DrawBottomMessage(text, std::min(4 * std::min(mCaption.mEnd - mTime, mTime - mCaption.mStart), 1.0f));
    }
}

// Files

void CutsceneObject::TransferFields(SceneFields &fields) const
{
    const u32 version = fields.mVersion;
    fields(mFolder, mSoundtrack, mDuration, mModels, mModelFiles, mClips, mClipFiles, mFlags);
    version >= 23 ? fields(mFinishLinks) : fields.Unused(4);
    fields.Unused(version > 9 && version < 16 ? 4 : 0);
    fields.Unused(4 * fields.Count(0, 4));
    fields(mSoundtrackVolume);
    fields.From(15, mStartTime);
    fields.Unused(version > 18 ? 4 : 0);
    fields.From(20, mMixerState);
    fields.Unused(version > 20 ? 4 : 0);
    fields.From(24, mLinkEntity);
    fields.Unused(version > 23 ? 8 : 0);
    fields.Unused(version > 21 ? 4 : 0);
}

}
