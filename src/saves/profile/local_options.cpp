#include "saves/profile/local_options.h"

#include "core/streams/primitives.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
LocalOptions gLocalOptions;

/// Raise it by one whenever something is added at the end, and read that only from files of the new version on: players
/// keep their old files. The parts have versions of their own, for what changes inside.
static constexpr u32 kVersion = 1002;
static constexpr u32 kKeysVersion = 4;
static constexpr u32 kVolumesVersion = 2;
static constexpr u32 kControlsVersion = 12;

LocalOptions::LocalOptions()
{
    std::fill(std::begin(mKeys), std::end(mKeys), kNoInput);
}

void WriteLocalOptions(const LocalOptions &options, Stream &stream)
{
    const u64 owner = GetUserId();
    WriteStreamU32(stream, kVersion);
    WriteStreamBytes(stream, sizeof owner, &owner);

    WriteStreamU32(stream, kKeysVersion);
    WriteStreamU32(stream, LocalOptions::kKeyCount);
    WriteStreamBytes(stream, sizeof options.mKeys, options.mKeys);

    WriteStreamU32(stream, kVolumesVersion);
    WriteStreamU8(stream, LocalOptions::kVolumeCount);
    WriteStreamBytes(stream, sizeof options.mVolumes, options.mVolumes);

    WriteStreamU32(stream, kControlsVersion);
    WriteStreamU32(stream, options.mPadLayout);
    for (const bool flag :
         {options.mInvertsY, options.mAcceleratesMouse, options.mSmoothsMouse, options.mCentresView, options.mReloads})
    {
        WriteStreamBool(stream, flag);
    }
    WriteStreamBytes(stream, sizeof options.mSensitivity, options.mSensitivity);
    WriteStreamBytes(stream, sizeof options.mAimSensitivity, options.mAimSensitivity);

    WriteStreamU32(stream, LocalOptions::kPadButtonCount);
    WriteStreamBytes(stream, sizeof options.mPadButtons, options.mPadButtons);
}

static void ReadKeys(LocalOptions &options, Stream &stream)
{
    constexpr u32 kOldestKnown = 4;
    const u32 version = ReadStreamU32(stream);
    const bool isKnown = version >= kOldestKnown && version <= kKeysVersion;
    const u32 count = ReadStreamCount(stream, 4);
    for (u32 i = 0; i < count; ++i)
    {
        const u32 key = ReadStreamU32(stream);
        if (isKnown && i < LocalOptions::kKeyCount)
        {
            options.mKeys[i] = std::min<u32>(key, kNoInput);
        }
    }
    options.mChosenKeys = isKnown ? std::min(count, LocalOptions::kKeyCount) : options.mChosenKeys;
}

/// Sliders go from 0 to 1. What isn't a number becomes 0.
static f32 ReadSlider(Stream &stream)
{
    const f32 value = ReadStreamF32(stream);
    return value > 0 ? std::min(value, 1.0f) : 0;
}

static void ReadVolumes(LocalOptions &options, Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    const u32 count = version >= 1 && version <= kVolumesVersion ? ReadStreamU8(stream) : 0;
    for (u32 i = 0; i < count; ++i)
    {
        f32 volume = 1;
        if (version == 1)
        {
            SkipStreamBytes(stream, 1);
        }
        else
        {
            volume = ReadSlider(stream);
        }
        if (i < LocalOptions::kVolumeCount)
        {
            options.mVolumes[i] = volume;
        }
    }
}

static void ReadControls(LocalOptions &options, Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version < 1 || version > kControlsVersion)
    {
        return;
    }
    options.mPadLayout = ReadStreamU32(stream);
    options.mInvertsY = ReadStreamBool(stream);
    SkipStreamBytes(stream, version >= 4 && version <= 8);
    if (version >= 5)
    {
        options.mAcceleratesMouse = ReadStreamBool(stream);
        options.mSmoothsMouse = ReadStreamBool(stream);
        options.mCentresView = ReadStreamBool(stream);
    }
    if (version >= 6)
    {
        options.mReloads = ReadStreamBool(stream);
    }
    SkipStreamBytes(stream, version == 10 ? 2 : version == 11 ? 1 : 0);
    if (version <= 6)
    {
        SkipStreamBytes(stream, 8);
        return;
    }
    for (f32 *value :
         {&options.mSensitivity[0], &options.mSensitivity[1], &options.mAimSensitivity[0], &options.mAimSensitivity[1]})
    {
        *value = ReadSlider(stream);
    }
}

/// Older files end before them, or have zeros there.
static void ReadPadButtons(LocalOptions &options, Stream &stream)
{
    const bool isThere = stream.GetReadableBytes() >= sizeof(u32) + sizeof options.mPadButtons;
    if (isThere && ReadStreamU32(stream) == LocalOptions::kPadButtonCount)
    {
        ReadStreamBytes(stream, sizeof options.mPadButtons, options.mPadButtons);
    }
}

OptionsRead ReadLocalOptions(LocalOptions &options, Stream &stream)
{
    constexpr u32 kFirstWithoutKeysAlone = 1000, kFirstWithOwner = 1001, kFirstWithControls = 1002;
    LocalOptions read = options;
    if (stream.PeekWord() < kFirstWithoutKeysAlone)
    {
        ReadKeys(read, stream);
    }
    else
    {
        const u32 version = ReadStreamU32(stream);
        u64 owner = 0;
        if (version >= kFirstWithOwner)
        {
            ReadStreamBytes(stream, sizeof owner, &owner);
        }
        if (version > kVersion || (owner != 0 && owner != GetUserId()))
        {
            return version > kVersion || stream.HasFailed() ? OptionsRead::Damaged : OptionsRead::OtherOwner;
        }
        ReadKeys(read, stream);
        ReadVolumes(read, stream);
        if (version >= kFirstWithControls)
        {
            ReadControls(read, stream);
            ReadPadButtons(read, stream);
        }
    }
    if (stream.HasFailed())
    {
        return OptionsRead::Damaged;
    }
    options = read;
    return OptionsRead::Read;
}
}
