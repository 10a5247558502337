#include "audio/space/phonon_chunk.h"

#include "audio/sounds/sound_chunks.h"
#include "core/console/print.h"
#include "core/streams/record_fields.h"
#include "resources/chunks/chunk_file.h"

#include <initializer_list>

namespace Kovra
{
namespace
{
enum PhononVersion : u32
{
    kWithTurnedZone = 1,
    kWithShapeSet = 2,
    kWithEditorWord = 3,
    kWithFlagWord = 4, // and the outer radius
    kWithToolData = 5,
    kWithZoneFade = 6,
    kWithRetriggerInterval = 7,
    kPhononVersion = 7,
};
}

static constexpr u32 kHasEditorData = 1; // in the header's fourth word
static constexpr u32 kLeastPhononSize = 100;

/// Old files store each flag as a byte.
static void ReadOldFlags(RecordFields &fields, u32 version, const PhononSettings &phonon,
                         std::initializer_list<u32> flags)
{
    for (const u32 flag : flags)
    {
        fields.Set(phonon.mFlags, phonon.mFlags | (version < kWithFlagWord && fields.Value(false) ? flag : 0));
    }
}

static void ReadOldZone(RecordFields &fields, u32 version, const PhononSettings &phonon, VolumeShapeSet &outShapes)
{
    const Bounds box = fields.Value(Bounds());
    const Quaternion rotation = version >= kWithTurnedZone ? fields.Value(Quaternion()) : Quaternion();
    if (phonon.mFlags & kPhononHasZone)
    {
        outShapes.AddShape(new (std::nothrow) VolumeBox(box, rotation));
    }
}

static void TransferPhonon(RecordFields &fields, u32 version, bool hasEditorData, const PhononSettings &phonon,
                           const VolumeShapeSet &shapes)
{
    fields.If(version >= kWithFlagWord, phonon.mFlags);
    fields(phonon.mPosition);
    ReadOldFlags(fields, version, phonon, {kPhononIsTurned});
    fields(phonon.mOrientation, phonon.mMinDistance, phonon.mRadius, phonon.mInnerHalfExtents, phonon.mHalfExtents);
    ReadOldFlags(fields,
                 version,
                 phonon,
                 {kPhononIsBox, kPhononStartsActive, kPhononRetriggers, kPhononHasZone, kPhononZoneInverted});
    version >= kWithShapeSet ? fields(shapes) : ReadOldZone(fields, version, phonon, fields.Edit(shapes));
    ReadOldFlags(fields, version, phonon, {kPhononTriggeredByRadius});
    fields(phonon.mTriggerRadius);
    ReadOldFlags(fields, version, phonon, {kPhononTriggeredByBox});
    fields(phonon.mTriggerBox);
    fields.If(version >= kWithFlagWord, phonon.mOuterRadius);
    if (hasEditorData)
    {
        fields.Unused(8);
        fields.UnusedTexts(1);
        fields.Unused(version >= kWithEditorWord ? 4 : 0);
    }
    if (version >= kWithToolData)
    {
        SkipSoundToolData(fields);
    }
    fields.If(version >= kWithZoneFade, phonon.mZoneFadeDistance);
    fields.If(version >= kWithRetriggerInterval, phonon.mRetriggerInterval);
}

/// A damaged one stays silent.
static void ReadPhonon(Phonon &phonon, const ChunkHeader &header, Stream &stream)
{
    const NameHash eventName = ReadStreamU32(stream);
    RecordFields fields(stream, true);
    TransferPhonon(fields, header.mVersion, header.mFourth & kHasEditorData, phonon, phonon.mShapes);
    phonon.mIsActive = phonon.mFlags & kPhononStartsActive;
    phonon.mSoundEvent = eventName && !stream.HasFailed() ? FindSoundEvent(eventName) : nullptr;
    if (phonon.mSoundEvent)
    {
        AddSoundUser(*phonon.mSoundEvent);
    }
    else if (eventName && !stream.HasFailed())
    {
        ConsolePrint(u"Level: there is no sound %08X for phonon %u", eventName, phonon.mGuid);
    }
}

bool ReadPhononChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kPhononVersion)
    {
        return false;
    }
    for (u32 left = ReadStreamCount(stream, kLeastPhononSize); left > 0 && !stream.HasFailed(); --left)
    {
        Phonon dropped;
        Phonon *phonon = CreatePhonon(ReadStreamU32(stream));
        ReadPhonon(phonon ? *phonon : dropped, header, stream);
    }
    return !stream.HasFailed();
}

void WritePhononChunk(Stream &stream, Span<const PhononData> phonons)
{
    BeginChunk(stream, ChunkCode("SDPH"), kPhononVersion, 0);
    WriteStreamU32(stream, phonons.mCount);
    const VolumeShapeSet noShapes;
    RecordFields fields(stream, false);
    for (const PhononData &phonon : phonons)
    {
        WriteStreamU32(stream, phonon.mGuid);
        WriteStreamU32(stream, phonon.mEvent);
        TransferPhonon(fields, kPhononVersion, false, phonon.mSettings, phonon.mShapes ? *phonon.mShapes : noShapes);
    }
    EndChunk(stream);
}
}
