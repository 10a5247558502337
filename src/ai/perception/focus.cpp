// Chooses a character's focus: one of the entities that it sees, hears, has touched or was told of.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/speech_events.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"

#include <cmath>

namespace Kovra
{
/// True if the places are only a few steps apart.
static bool IsClose(const Vector3 &a, const Vector3 &b)
{
    const Vector3 way = a - b;
    return std::fabs(way.y) < 2 && way.x * way.x + way.z * way.z < 16;
}

static PerceptionRecord *ChooseUnseen(PerceptionRecord *heard, PerceptionRecord *touched)
{
    if (!heard || !touched)
    {
        return heard ? heard : touched;
    }
    const bool isTouched =
        heard->mIsPreferred == touched->mIsPreferred ? touched->mAge <= heard->mAge : touched->mIsPreferred;
    return isTouched ? touched : heard;
}

PerceptionRecord *ChooseBestRecord(PerceptionRecord *seen, PerceptionRecord *heard, PerceptionRecord *touched)
{
    PerceptionRecord *other = ChooseUnseen(heard, touched);
    if (!seen || seen->mState == PerceptionState::Noticed || seen->mState == PerceptionState::Stale || !other)
    {
        return other                                                                                        ? other
               : seen && seen->mState != PerceptionState::Noticed && seen->mState != PerceptionState::Stale ? seen
                                                                                                            : nullptr;
    }
    const bool isAlarming = other == heard ? StimulusKind::IsShot(other->mKind) : other->mKind != StimulusKind::kNone;
    if (seen->mKind == SeenKind::kDead && isAlarming)
    {
        seen->mState = PerceptionState::Stale;
        return other;
    }
    if (seen->mIsPreferred != other->mIsPreferred)
    {
        return seen->mIsPreferred ? seen : other;
    }
    if (other == heard)
    {
        const Actor *entity = FindActor(seen->mEntity);
        if (seen->mState == PerceptionState::Perceived || StimulusKind::IsTrace(heard->mKind) ||
            (entity && IsClose(seen->mSourcePosition, entity->GetPosition())))
        {
            return seen;
        }
    }
    return seen->mAge <= other->mAge ? seen : other;
}

/// Finds the record of the target that the character was assigned. Null if there is none.
PerceptionRecord *CharacterPerceptionBrain::FindDesignated()
{
    const CharacterAiController::Memory &memory = mController.mMemory;
    constexpr u32 kFreeMode = 2;
    const EntityId target =
        memory.mScriptedTarget.mEntity != kNoEntity ? memory.mScriptedTarget.mEntity : memory.mFallbackTarget;
    return memory.mMode.mValue <= 4 && memory.mMode.mValue != kFreeMode ? FindPerceptionRecord(target) : nullptr;
}

/// In games with several players, one who is present takes priority over a designated one who isn't.
static bool GoesBefore(const PerceptionRecord *best, const PerceptionRecord &designated, const Vector3 &place)
{
    constexpr f32 kRecent = 5; // seconds
    const bool isSeen = designated.mOrigin == PerceptionOrigin::Seen && designated.mState == PerceptionState::Perceived;
    if (isSeen || !best || best->mEntity == designated.mEntity || GetPlayerInfos().GetCount() < 2 ||
        !IsPlayerControlled(designated.mEntity))
    {
        return false;
    }
    return best->mOrigin == PerceptionOrigin::Seen
               ? best->mState == PerceptionState::Perceived && best->mKind != SeenKind::kDead
               : best->mAge < kRecent && IsClose(best->mSourcePosition, place);
}

void CharacterPerceptionBrain::ChooseFocus()
{
    PerceptionRecord *seen = mSeen.BestRecord();
    PerceptionRecord *heard = mHeard.BestRecord();
    mHeardCandidate = heard ? heard->mSerial : 0;
    const PerceptionRecord *focus = &mScripted;
    if (mScripted.mEntity == kNoEntity)
    {
        PerceptionRecord *designated = FindDesignated();
        PerceptionRecord *best = ChooseBestRecord(seen, heard, mTouched.NearestRecord());
        focus = designated && !GoesBefore(best, *designated, GetActor().GetPosition()) ? designated : best;
    }
    mFocus = focus ? RecordRef{focus->mOrigin, focus->mSerial} : RecordRef{};
    AnnounceFocusChange(seen, heard);
}

void CharacterPerceptionBrain::AnnounceFocusChange(const PerceptionRecord *seen, const PerceptionRecord *heard)
{
    constexpr f32 kLongAgo = 2; // seconds
    const PerceptionRecord *focus = GetFocusRecord();
    if (!focus)
    {
        return;
    }
    const bool isAnnounced = focus->mSerial == mAnnouncedSerial;
    mAnnouncesAgain |= isAnnounced && focus->mState == PerceptionState::Remembered && focus->mAgeC > kLongAgo;
    if (focus->mState != PerceptionState::Perceived || (focus != heard && focus != seen) ||
        (isAnnounced && !mAnnouncesAgain))
    {
        return;
    }
    mAnnouncedSerial = focus->mSerial;
    mAnnouncesAgain = false;
    if (FindActor(focus->mEntity))
    {
        PlayAiSpeech(GetActor(),
                     focus == heard ? ChooseHeardSpeech(mController, *focus) : ChooseSeenSpeech(mController, *focus));
    }
}
}
