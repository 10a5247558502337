// A container in level files and checkpoints, and what its client halves are made from.

#include "core/streams/memory_stream.h"
#include "core/streams/packed_values.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_record.h"
#include "entity/core/machine_table.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/containers/container_messages.h"
#include "game/objects/object_hooks.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kVersion = 11;
constexpr u32 kGameVersion = 1003;
constexpr u32 kMostSentTransforms = 5;

struct MovedMembersPayload
{
    StateCodes mCodes;
    u32 mCount = 0;
    MemberTransform mTransforms[kMostSentTransforms];
};
static_assert(sizeof(MovedMembersPayload) == 172);

struct MovedMemberPayload
{
    StateCodes mCodes;
    MemberTransform mTransform;
};
static_assert(sizeof(MovedMemberPayload) == 40);
}

// Records

void ContainerEntity::TransferLinks(RecordFields &fields) const
{
    if (fields.Value(1u) != 1)
    {
        return;
    }
    fields.List(mLinks, [&](const MemberLink &link) { fields(link.mPath, link.mLink.mNode, link.mLink.mLink); });
    if (fields.IsReading())
    {
        DynamicArray<MemberLink> &links = fields.Edit(mLinks);
        std::stable_sort(
            links.begin(), links.end(), [](const MemberLink &a, const MemberLink &b) { return a.mPath < b.mPath; });
    }
}

/// Transfers the states of its members.
void ContainerEntity::TransferContent(RecordFields &fields, u32 version) const
{
    if (version >= 6)
    {
        fields(mWords);
    }
    else if (version >= 1)
    {
        fields.Set(mWords, {1, {fields.Value(0u)}});
    }
    fields.Unused(version == 2 || version == 3 ? fields.Count(0, 28) * 28 : 0);
    if (version >= 10)
    {
        TransferLinks(fields);
    }
    if (!fields.IsReading())
    {
        return WriteObjectStates(mState, fields.GetStream());
    }
    if (version >= 3)
    {
        ContainerEntity &container = fields.Edit(*this);
        container.BuildContent(false);
        StateContext context{.mOwner = GetId()};
        ReadObjectStates(mState, fields.GetStream(), context);
        container.mMovedCount = context.mTransforms;
        container.mChangedCount = context.mChangedIds;
        container.mPoseCount = context.mPoses;
        if (mState)
        {
            mState->SetIdList(mWords);
        }
    }
}

void ContainerEntity::TransferFields(RecordFields &fields) const
{
    if (!fields.IsReading())
    {
        RecountMembers(); // gives pieces that came since the last update a transform
        TakeClientValues();
    }
    const bool isOfGame = !fields.IsReading() || fields.GetStream().PeekWord() >= kFirstGameVersion;
    const u32 gameVersion = isOfGame ? fields.Value(kGameVersion) : 0;
    const u32 version = gameVersion <= kGameVersion ? fields.Value(kVersion) : 0;
    if (gameVersion > kGameVersion || version > kVersion)
    {
        return; // a newer version: the container stays as it is
    }
    BaseEntity::TransferFields(fields);
    if (fields.IsReading())
    {
        fields.Edit(*this).DestroyContent();
    }
    fields(mTemplateId, mPosition, mOrientation);
    TransferContent(fields, version);
    fields.Unused(version >= 5 ? fields.Count(0, 4) * 4 : 0);
    fields.If(version >= 7, mPlaneNormal, mPlanePoint);
    const bool isDriven = version >= 8 && fields.Value(mAi != nullptr);
    if (fields.IsReading())
    {
        ContainerEntity &container = fields.Edit(*this);
        isDriven ? container.CreateAiController() : container.DestroyAiController();
    }
    if (isDriven)
    {
        mAi ? fields(*mAi) : fields.Fail("nobody reads the AI of a container");
    }
    fields.If(version >= 9, mIsSwitchedOn);
    fields.If(version >= 11, mSwitches);
    fields.Set(mIsRestored, IsReadingSavedState());
    fields.If(gameVersion >= 1001, mGameFlags);
    fields.If(gameVersion >= 1002, mGameValue);
}

// State for client halves

const ContainerEntity::ToldPlace *ContainerEntity::FindToldPlace(u32 path) const
{
    const ToldPlace *told = std::ranges::find(mTold, path, [](const ToldPlace &place) { return place.mPlace.mPath; });
    return told != mTold.end() ? told : nullptr;
}

static bool IsSamePlace(const MemberTransform &first, const MemberTransform &second)
{
    constexpr f32 kMoved = 0.02f, kTurned = 0.9998f; // metres, cosine of half the angle
    const Quaternion &a = first.mOrientation, &b = second.mOrientation;
    return Length3(first.mPosition - second.mPosition) < kMoved &&
           std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w) > kTurned;
}

/// Returns true if the others know the member's transform. It is sent four times, as often as any change, and once more
/// later. Members that never rest, such as a heap that people walk on or a wing that hangs askew, are sent again from
/// time to time.
bool ContainerEntity::IsKnownToOthers(const MemberTransform &member, bool forGood) const
{
    constexpr u32 kAtOnce = 4;
    constexpr f32 kAgain = 10; // seconds
    const ToldPlace *told = FindToldPlace(member.mPath);
    if (!told || told->mCount < kAtOnce || !IsSamePlace(told->mPlace, member))
    {
        return false;
    }
    const bool isKnownForGood = !mIsMoving && told->mCount > kAtOnce;
    return isKnownForGood || (!forGood && gFrameTimer.mGameClock - told->mTime < kAgain);
}

void ContainerEntity::NoteTold(const MemberTransform &member)
{
    auto *told = const_cast<ToldPlace *>(FindToldPlace(member.mPath));
    if (!told && mTold.GrowAndAppend({}))
    {
        told = mTold.end() - 1;
    }
    if (told)
    {
        const u32 before = IsSamePlace(told->mPlace, member) ? told->mCount : 0;
        *told = {before > 0 ? told->mPlace : member, before + 1, static_cast<f32>(gFrameTimer.mGameClock)};
    }
}

void ContainerEntity::TellPlacesAnew()
{
    if (mMovedCount > 0)
    {
        mTold.TruncateArray(0);
        mHasUntold = true;
        SetUpdateListExcluded(false);
    }
}

/// Chooses the transforms to send: none, or as many as fit. Members that fly or roll come first, the others take turns.
/// Sends at every tick just after something has broken, and less often later.
u32 ContainerEntity::ChooseMovedMembers(Span<MemberTransform> outMembers)
{
    constexpr u32 kMost = 64;
    constexpr f32 kTick = 0.08f; // seconds, a little less than a tick
    constexpr f32 kTurnsASecond = 1;
    constexpr f32 kSlow = 1; // metres a second
    const f32 passed = gFrameTimer.mGameClock - mTurnTime;
    const f32 turns = std::min(mTurnsLeft + passed * kTurnsASecond, kMostTurns);
    if (passed < kTick || turns < 1)
    {
        return 0;
    }

    MemberTransform all[kMost];
    Span<MemberTransform> rest(all);
    mState->CopyTransforms(rest);
    const auto isKnown = [this](const MemberTransform &member) { return IsKnownToOthers(member, false); };
    const auto isKnownForGood = [this](const MemberTransform &member) { return IsKnownToOthers(member, true); };
    MemberTransform *const last = all + kMost - rest.mCount;
    mHasUntold = !std::all_of(all, last, isKnownForGood);
    MemberTransform *const end = std::remove_if(all, last, isKnown);
    if (end == all)
    {
        return 0;
    }
    mTurnTime = gFrameTimer.mGameClock;
    mTurnsLeft = turns - 1;
    const u32 count = std::min(u32(end - all), outMembers.mCount);
    if (count < u32(end - all))
    {
        const auto isFast = [this](const MemberTransform &member)
        {
            const ObjectState *part = mState->FindByPath(AlignPath(member.mPath));
            const BodyStateRecord *place = part ? part->GetTransform() : nullptr;
            return place && Dot3(place->mLinearVelocity, place->mLinearVelocity) > kSlow * kSlow;
        };
        MemberTransform *const slow = std::stable_partition(all, end, isFast);
        std::rotate(all, all + mNextTold % std::max(u32(slow - all), 1u), slow);
        std::rotate(slow, slow + mNextTold % std::max(u32(end - slow), 1u), end);
        const u32 slowCount = count - std::min(count, u32(slow - all));
        mNextTold += slowCount > 0 ? slowCount : count;
    }
    std::copy_n(all, count, outMembers.mData);
    for (u32 i = 0; i < count; ++i)
    {
        NoteTold(all[i]);
    }
    return count;
}

void ContainerEntity::SendState()
{
    const StateCodes codes = EncodeStateWords(mWords, mTemplateId);
    MovedMembersPayload payload{.mCodes = codes};
    if (IsNetworkGame() && mState)
    {
        RecountMembers();
        payload.mCount = mIsMoving || mHasUntold ? ChooseMovedMembers(payload.mTransforms) : 0;
    }
    // This machine's own client half ignores the transforms, since it has the bodies themselves.
    EntityMessage *message =
        payload.mCount == 0 ? CreateEntityMessage(MessageId::ClassState, codes, GetClassId())
        : payload.mCount == 1
            ? CreateEntityMessage(MessageId::OneMemberMoved, MovedMemberPayload{codes, payload.mTransforms[0]})
            : CreateEntityMessage(MessageId::MembersMoved, payload);
    SendEntityMessage(*this, message, ToClientObjects);
}

/// Writes as many records as a byte can count. Joining players learn of the others when those change again.
template <class WriteRecords>
static u8 WriteSection(Stream &stream, bool isWanted, u32 recordSize, WriteRecords &&writeRecords)
{
    if (!isWanted)
    {
        return 0;
    }
    MemoryStream records;
    const u32 count = std::min(writeRecords(records), 255u);
    WriteStreamBytes(stream, count * recordSize, records.GetData().mData);
    return static_cast<u8>(count);
}

void ContainerEntity::ReplicateState(EntityId player, bool reliable)
{
    constexpr u32 kExtraBytes = 6;
    ContainerCreationHeader header{.mTemplate = mTemplateId,
                                   .mWordCount = static_cast<u8>(mWords.mCount),
                                   .mValueMemberCount = static_cast<u8>(std::min(mValueCount, 255u)),
                                   .mExtraBytes = kExtraBytes,
                                   .mPosition = mPosition,
                                   .mOrientation = mOrientation,
                                   .mPlaneDistance = Dot3(mPlaneNormal, mPlanePoint)};
    BitWriter plane(header.mPlaneNormal);
    WriteUnitVectorBits(plane, mPlaneNormal, 17);
    header.mFlags = static_cast<u8>(mIsSwitchedOn | mSwitches[0] << 1 | mSwitches[1] << 2 | mWasSeen << 3);
    RecountMembers();
    TakeClientValues();

    MemoryStream data;
    WriteStreamBytes(data, sizeof(header), &header);
    WriteStreamBytes(data, mWords.mCount * sizeof(NameHash), mWords.mWords);
    const bool hasState = mState != nullptr;
    const auto write = [&](auto method) { return [=, this](Stream &records) { return (mState->*method)(records); }; };
    header.mTransformCount =
        WriteSection(data, hasState && mMovedCount, sizeof(MemberTransform), write(&ObjectState::WriteTransform));
    header.mValueCount = WriteSection(data, hasState && mValueCount, 8, write(&ObjectState::WriteValueChange));
    header.mPoseCount = WriteSection(data, hasState && mPoseCount, 44, write(&ObjectState::WritePose));
    WriteStreamI32(data, mGameValue);
    WriteStreamBool(data, !(mGameFlags & 8));
    WriteStreamBool(data, !(mGameFlags & 16));
    header.mChangedWordsCount = WriteSection(data, hasState && mChangedCount, 40, write(&ObjectState::WriteChangedIds));
    header.mLostBodyCount = WriteSection(data, hasState && mLostBodyCount, 4, write(&ObjectState::WriteIdChange));
    data.WriteAt(sizeof(header), &header, 0);
    SendCreationData(*this, data, player, reliable);
}
}
