#pragma once

// Characters: soldiers, guards, players.
//
// A character is an Actor on the host, which decides, and an ActorClient on every machine, which shows it and moves it
// where it is controlled. A PlayerInfo says which one a player has. See item_holder.h for items, damage_event.h for
// damage, and character_types.h for the shared enums.
//
//     StartCharacters();                          // start-up
//     FindActorClient(id), FindLocalPlayerActor() // anywhere
//     ReleaseCharacterLevelData();                // after each level
//
// Others hold ids across frames, never pointers. Main thread.

#include "core/types.h"

namespace Kovra
{
class Actor;
class ActorClient;
struct Blueprint;
struct DamageRecord;
template <class T>
class ClassInstanceTable;

/// A step of start-up: registers hooks of the game's flow and message handlers.
void StartCharacters();
/// Each frame of a level, before the entities.
void UpdateCharacters();
// After the world has been torn down: to restart the level, or for good.
void ResetCharacters();
void ReleaseCharacterLevelData();

const ClassInstanceTable<Actor> &GetActors();
const ClassInstanceTable<ActorClient> &GetActorClients();
/// Returns null if there is none, or if it is about to be removed.
Actor *FindActor(EntityId id);
ActorClient *FindActorClient(EntityId id);

/// Returns the character of this machine's player, or null if he has none.
ActorClient *FindLocalPlayerActor();
/// Returns true for this machine's player and his character, but not for players of other machines.
bool IsPlayerCharacter(EntityId id);
/// Returns true if any player controls the character.
bool IsPlayerControlled(EntityId character);

/// Rules chosen by the settings; null without data.
const Blueprint *GetAIRulesBlueprint();
const Blueprint *GetGameRulesBlueprint();
const Blueprint *GetActorBlueprint();

/// Occasions for speech, by their stored numbers.
enum class CharacterSpeech : u32
{
    Death = 38,
};

/// Functions that other subsystems provide. Each owner sets its own at start-up; null if nobody does.
struct CharacterHooks
{
    // Owner: frontend/hud.
    void (*mShowHit)(const ActorClient &victim, const DamageRecord &record);
    void (*mShowNearMiss)(const ActorClient &character); // of a bullet

    // Owner: the network game.
    void (*mDisconnectIdlePlayer)(EntityId player);
    f32 (*mGetHostSilence)(); // seconds since this machine last heard from its host; 0 on the host

    // Owner: vehicles. Returns false if the vehicle isn't a tank, and so protects nobody. outIsOpen: its commander can
    // be hit.
    bool (*mFindTankHatch)(EntityId vehicle, bool &outIsOpen);

    // Owner: the AI's senses. Characters without a mind know nobody.
    bool (*mKnowsCharacter)(const Actor &character, EntityId whom);
    f32 (*mGetDoubt)(const Actor &character, EntityId whom); // as ActorClient::GetDoubt

    // Owner: the AI's speech.
    void (*mSpeak)(Actor &character, CharacterSpeech what);
};
extern CharacterHooks gCharacterHooks;
}
