#include "ai/perception/speech_events.h"

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/moves/player/player_object.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constexpr u32 kNothing = AiSpeech::kNothing;

NameHash GetSpeechAttribute(u32 event)
{
    switch (event)
    {
    case 0:
        return 0xDAD6EEA3;
    case AiSpeech::kFoundBody:
        return 0x576B2805;
    case AiSpeech::kCalmsDown:
        return 0x8AF040EE;
    case 54:
        return 0x6705A879;
    default:
        return GetIndexedAttributeName(HashName("Speech."), event, 2);
    }
}

/// True if the event interrupts other speech.
static bool IsUrgent(u32 event)
{
    return event == 37 || event == AiSpeech::kDeath || event == AiSpeech::kLastWords || event > 50;
}

void PlayAiSpeech(Actor &character, u32 event)
{
    const bool isLast = event == AiSpeech::kDeath || event == AiSpeech::kLastWords;
    const bool isHeld = (IsBulletCamActive() || IsInCutscene()) && !isLast; // only last words are spoken during these
    if (event >= AiSpeech::kCount || character.mPlayer != kNoEntity || isHeld || (!character.IsAlive() && !isLast))
    {
        return;
    }
    const Blueprint *voice = FindBlueprint(HashName("Dialogue"), character.mVoice);
    DialogueEventPayload speech{GetBlueprintInt(voice, GetSpeechAttribute(event), 0)};
    speech.mInterrupts = IsUrgent(event);
    EntityMessage *message = speech.mEvent ? CreateEntityMessage(MessageId::PlayDialogueEvent, speech) : nullptr;
    if (message)
    {
        SendEntityMessage(character, message, ToClientObjects);
    }
}

// Choice of events

namespace
{
/// Events by alertness: calm, suspicious, fighting, searching.
using ByMood = u32[4];

u32 GetMood(const CharacterAiController &controller)
{
    return u32(controller.GetAwareness());
}

u32 ChooseShotSpeech(const CharacterAiController &controller, bool isPlayer, bool isCounted)
{
    static constexpr ByMood kPlayersShot = {9, 10, kNothing, kNothing};
    static constexpr ByMood kPlayersFire = {6, 7, kNothing, kNothing};
    static constexpr ByMood kOthersShot = {21, 22, kNothing, kNothing};
    return (isPlayer ? isCounted ? kPlayersFire : kPlayersShot : kOthersShot)[GetMood(controller)];
}
}

u32 ChooseHeardSpeech(const CharacterAiController &controller, const PerceptionRecord &focus)
{
    constexpr u32 kAlarm = 23;
    static constexpr ByMood kSteps = {0, 1, kNothing, 2};
    const bool isPlayer = IsPlayerControlled(focus.mEntity);
    switch (focus.mKind)
    {
    case StimulusKind::kStep:
    case StimulusKind::kNoise:
    case StimulusKind::kVoice:
        return isPlayer ? kSteps[GetMood(controller)] : kNothing;
    case StimulusKind::kShot:
        return !isPlayer && controller.mMemory.mIsEngaged ? kAlarm : ChooseShotSpeech(controller, isPlayer, false);
    case StimulusKind::kCountedShot:
    case StimulusKind::kOtherTrace:
        return ChooseShotSpeech(controller, isPlayer, true);
    case StimulusKind::kCall:
        return AiSpeech::kHeardCall;
    default:
        return kNothing;
    }
}

/// Chooses the event for somebody in view, whatever his state.
static u32 ChoosePresenceSpeech(const CharacterAiController &controller, const PerceptionRecord &focus)
{
    constexpr f32 kNear = 100, kFar = 2500; // squared metres
    constexpr u32 kNearAlarm = 13, kFarAlarm = 20;
    static constexpr ByMood kOthers = {24, 25, kNothing, kNothing};
    static constexpr ByMood kNearby = {11, 12, kNothing, 14};
    static constexpr ByMood kAway = {15, 16, kNothing, 17};
    static constexpr ByMood kFarAway = {18, 19, kNothing, kNothing};
    const u32 mood = GetMood(controller);
    const bool isEngaged = controller.mMemory.mIsEngaged;
    if (!IsPlayerControlled(focus.mEntity))
    {
        return kOthers[mood];
    }
    const f32 distance = focus.mDistance * focus.mDistance;
    return distance < kNear  ? isEngaged ? kNearAlarm : kNearby[mood]
            : distance < kFar ? kAway[mood]
           : isEngaged       ? kFarAlarm
                             : kFarAway[mood];
}

u32 ChooseSeenSpeech(const CharacterAiController &controller, const PerceptionRecord &focus)
{
    if (focus.mKind == SeenKind::kDead && !IsPlayerControlled(focus.mEntity))
    {
        const Actor *body = FindActor(focus.mEntity);
        return body && body->GetTeam() == controller.GetActor().GetTeam() ? AiSpeech::kFoundBody : kNothing;
    }
    return ChoosePresenceSpeech(controller, focus);
}

// Speech for behaviour trees

static u32 ChooseHeardCandidateSpeech(const CharacterAiController &controller, u32 type)
{
    const CharacterPerceptionBrain *brain = controller.GetBrain();
    const PerceptionRecord *heard = brain ? brain->GetHeardCandidate() : nullptr;
    if (!heard)
    {
        return kNothing;
    }
    const bool isPlayer = IsPlayerControlled(heard->mEntity);
    const bool isEngaged = controller.mMemory.mIsEngaged;
    const bool isVoice = heard->mKind == StimulusKind::kVoice;
    static constexpr ByMood kSteps = {0, 1, kNothing, 2}, kVoices = {3, 4, kNothing, 5};
    const bool isShot = heard->mKind == StimulusKind::kShot || heard->mKind == StimulusKind::kTrace;
    const bool isFire = heard->mKind == StimulusKind::kCountedShot || heard->mKind == StimulusKind::kOtherTrace;
    switch (type)
    {
    case 0:
        return isPlayer && StimulusKind::IsOnGround(heard->mKind) ? kSteps[GetMood(controller)] : kNothing;
    case 1:
        return isPlayer && isVoice ? kVoices[GetMood(controller)] : kNothing;
    default:
        return !isShot && !isFire                ? kNothing
               : isEngaged && !isPlayer          ? 23
               : isEngaged && isPlayer && isFire ? 8
                                                 : ChooseShotSpeech(controller, isPlayer, isFire);
    }
}

static u32 ChooseFocusSpeech(const CharacterAiController &controller, u32 player, u32 other)
{
    const PerceptionRecord *focus = controller.GetFocus();
    return !focus ? kNothing : IsPlayerControlled(focus->mEntity) ? player : other;
}

void SaySpeechType(CharacterAiController &controller, u32 type)
{
    const PerceptionRecord *focus = controller.GetFocus();
    u32 event = kNothing;
    switch (type)
    {
    case 0:
    case 1:
    case 2:
        event = ChooseHeardCandidateSpeech(controller, type);
        break;
    case 3:
        event = focus && focus->mOrigin == PerceptionOrigin::Seen && FindActor(focus->mEntity)
                    ? ChoosePresenceSpeech(controller, *focus)
                    : kNothing;
        break;
    case 10:
        if (controller.GetAwareness() == Awareness::Suspicious)
        {
            PlayAiSpeech(controller.GetActor(), 46);
        }
        event = 32;
        break;
    case 17:
        event = ChooseFocusSpeech(controller, 39, 40);
        break;
    case 18:
        event = ChooseFocusSpeech(controller, 41, 42);
        break;
    default:
        // The rest are consecutive, with gaps where the cases above are.
        event = type < 17 ? type + 22 : type < 22 ? type + 24 : type < 29 ? type + 26 : kNothing;
        break;
    }
    PlayAiSpeech(controller.GetActor(), event);
}
}
