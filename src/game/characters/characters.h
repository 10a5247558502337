#pragma once

// Characters: soldiers, guards, players.
//
// A character is an Actor on the host, which decides, and an ActorClient on every machine, which shows it and moves it
// where it is controlled. A PlayerInfo says which one a player has. Who carries what is in item_holder.h, who is hurt
// in damage_event.h, and the words that all use in character_types.h.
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

/// A step of start-up: the hooks of the game's flow, message handlers.
void StartCharacters();
/// Each frame of a level, before the entities.
void UpdateCharacters();
// When the world has been torn down: to begin the level again, or for good.
void ResetCharacters();
void ReleaseCharacterLevelData();

const ClassInstanceTable<Actor> &GetActors();
const ClassInstanceTable<ActorClient> &GetActorClients();
/// Null when there is none, and when it is about to go.
Actor *FindActor(EntityId id);
ActorClient *FindActorClient(EntityId id);

/// The character of this machine's player. Null when he has none.
ActorClient *FindLocalPlayerActor();
/// This machine's player or his character. Other machines' players don't count.
bool IsPlayerCharacter(EntityId id);
/// A character that any player controls.
bool IsPlayerControlled(EntityId character);

/// Rules that the settings choose; null without data.
const Blueprint *GetAIRulesBlueprint();
const Blueprint *GetGameRulesBlueprint();
const Blueprint *GetActorBlueprint();

/// Occasions to say something, by their stored numbers.
enum class CharacterSpeech : u32
{
    Death = 38,
};

/// What others add to a character. Each owner enters his functions at start-up; null: nobody does it.
struct CharacterHooks
{
    // Owner: frontend/hud. It was hurt.
    void (*mShowHit)(const ActorClient &victim, const DamageRecord &record);
    void (*mShowNearMiss)(const ActorClient &character); // of a bullet

    // Owner: the network game.
    void (*mDisconnectIdlePlayer)(EntityId player);
    f32 (*mGetHostSilence)(); // seconds since this machine last heard from its host; 0 on the host

    // Owner: vehicles. False: this one is no tank, and hides nobody. outIsOpen: whoever is in it can be hit.
    bool (*mFindTankHatch)(EntityId vehicle, bool &outIsOpen);

    // Owner: the AI's senses. Somebody without a mind knows nobody.
    bool (*mKnowsCharacter)(const Actor &character, EntityId whom);
    f32 (*mGetDoubt)(const Actor &character, EntityId whom); // as ActorClient::GetDoubt

    // Owner: the AI's speech.
    void (*mSpeak)(Actor &character, CharacterSpeech what);
};
extern CharacterHooks gCharacterHooks;
}
