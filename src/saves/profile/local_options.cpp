#include "saves/profile/local_options.h"

#include "core/streams/record_fields.h"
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

static void TransferKeys(RecordFields &fields, const LocalOptions &options)
{
    constexpr u32 kOldestKnown = 4;
    const u32 version = fields.Value(kKeysVersion);
    const bool isKnown = version >= kOldestKnown && version <= kKeysVersion;
    const u32 count = fields.Count(LocalOptions::kKeyCount, 4);
    for (u32 i = 0; i < count; ++i)
    {
        if (!isKnown || i >= LocalOptions::kKeyCount)
        {
            fields.Unused(4);
            continue;
        }
        fields(options.mKeys[i]);
        fields.Set(options.mKeys[i], std::min<u32>(options.mKeys[i], kNoInput));
    }
    fields.Set(options.mChosenKeys, isKnown ? std::min(count, LocalOptions::kKeyCount) : options.mChosenKeys);
}

static void TransferSlider(RecordFields &fields, const f32 &slider)
{
    fields(slider);
    fields.Set(slider, slider > 0 ? std::min(slider, 1.0f) : 0);
}

static void TransferVolumes(RecordFields &fields, const LocalOptions &options)
{
    const u32 version = fields.Value(kVolumesVersion);
    const u32 count = version >= 1 && version <= kVolumesVersion ? fields.Value(u8(LocalOptions::kVolumeCount)) : 0;
    for (u32 i = 0; i < count; ++i)
    {
        if (version == 1 || i >= LocalOptions::kVolumeCount)
        {
            fields.Unused(version == 1 ? 1 : 4);
            continue;
        }
        TransferSlider(fields, options.mVolumes[i]);
    }
}

static void TransferControls(RecordFields &fields, const LocalOptions &options)
{
    const u32 version = fields.Value(kControlsVersion);
    if (version < 1 || version > kControlsVersion)
    {
        return;
    }
    fields(options.mPadLayout, options.mInvertsY);
    fields.Unused(version >= 4 && version <= 8 ? 1 : 0);
    fields.If(version >= 5, options.mAcceleratesMouse, options.mSmoothsMouse, options.mCentresView);
    fields.If(version >= 6, options.mReloads);
    fields.Unused(version == 10 ? 2 : version == 11 ? 1 : 0);
    if (version <= 6)
    {
        return fields.Unused(8);
    }
    for (const f32 *slider :
         {&options.mSensitivity[0], &options.mSensitivity[1], &options.mAimSensitivity[0], &options.mAimSensitivity[1]})
    {
        TransferSlider(fields, *slider);
    }
}

static void TransferPadButtons(RecordFields &fields, const LocalOptions &options)
{
    const bool isThere =
        !fields.IsReading() || fields.GetStream().GetReadableBytes() >= sizeof(u32) + sizeof options.mPadButtons;
    if (isThere && fields.Value(LocalOptions::kPadButtonCount) == LocalOptions::kPadButtonCount)
    {
        fields(options.mPadButtons);
    }
}

void WriteLocalOptions(const LocalOptions &options, Stream &stream)
{
    const u64 owner = GetUserId();
    WriteStreamU32(stream, kVersion);
    WriteStreamBytes(stream, sizeof owner, &owner);
    RecordFields fields(stream, false);
    TransferKeys(fields, options);
    TransferVolumes(fields, options);
    TransferControls(fields, options);
    TransferPadButtons(fields, options);
}

/// Sliders go from 0 to 1. What isn't a number becomes 0.
/// Older files end before them, or have zeros there.
OptionsRead ReadLocalOptions(LocalOptions &options, Stream &stream)
{
    constexpr u32 kFirstWithoutKeysAlone = 1000, kFirstWithOwner = 1001, kFirstWithControls = 1002;
    LocalOptions read = options;
    RecordFields fields(stream, true);
    if (stream.PeekWord() < kFirstWithoutKeysAlone)
    {
        TransferKeys(fields, read);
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
        TransferKeys(fields, read);
        TransferVolumes(fields, read);
        if (version >= kFirstWithControls)
        {
            TransferControls(fields, read);
            TransferPadButtons(fields, read);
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
