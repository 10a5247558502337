/*
 * Turns a table of four attacks into spawn controllers with their points, one objective for each
 * attack, and timed link sets that announce, open and start them. Controllers and heralds are
 * written switched off and wait for messages. WriteAssault numbers the controllers wave by wave in
 * the order of MakeAttacks. AddEndOfAttack, AddCutRoad and AddEndOfAssault walk the same table and
 * count in the same way to find those ids again, so all of them must keep step.
 */
#include "data/level/assault.h"

#include "data/characters/character_names.h"
#include "data/level/cart.h"
#include "data/level/fort_plan.h"
#include "data/level/gate.h"
#include "data/level/graves.h"
#include "data/level/link_sets.h"
#include "data/level/objectives.h"
#include "data/level/sap.h"
#include "data/sounds/game_sounds.h"
#include "entity/classes/effects/sound_controller.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor_attributes.h"
#include "game/spawners/spawn_controller.h"

// They come out of the mist on the road, through the old tunnel under the hall, over the walls, and in the end out of
// the yard's earth. One clock calls them all, that of the objective. Each attack is announced before anybody can be
// seen, and the next one leaves time to look after oneself.

namespace Kovra
{
namespace
{
// The twelve waves take the controllers 2800 to 2811. Their points start at 2820, and 44 of them
// come before the graves, which therefore begin at 2864. More than 16 graves would run into the
// cellar's points at 2880.
constexpr EntityId kFirstControllerId = 2800, kFirstPointId = 2820, kFirstCellarPointId = 2880;
constexpr EntityId kFirstHeraldId = 2780;
constexpr f32 kSavedBefore = 3; // seconds before each attack
constexpr u32 kFighting = 2;    // how their minds begin

constexpr Vector3 kRoad[] = {At(0, -98, -7.4f), At(3, -98, -7.7f), At(6, -98, -8), At(2, -102, -9.3f)};
constexpr Vector3 kCellar[] = {At(-9.5f, 9, -3.2f), At(-5.6f, 9.2f, -3.2f), At(-8.9f, 11.2f, -3.2f)};
constexpr Vector3 kTunnel[] = {At(7.1f, 12.3f, -3.2f), At(7.3f, 11.2f, -3.2f)};
// Outside at the foot of the wall, beside the breaches. Some of them are always out of a player's sight.
constexpr Vector3 kBreaches[] = {At(-12.6f, 21.4f, 0),
                                 At(-14.8f, 21.4f, 0),
                                 At(-19, 25, 0),
                                 At(13.8f, 21.8f, 0),
                                 At(16.6f, 21.8f, 0),
                                 At(20.4f, 21.4f, 0)};

struct Wave
{
    f32 mDelay; // seconds after the announcement
    const char *mWho;
    i32 mCount, mAtOnce;
    f32 mLeastPause, mMostPause; // seconds between two
    Span<const Vector3> mPlaces;

    // Compares addresses, not places: a wave is buried only if it uses the very array that
    // GetGraves returns. AddCutRoad recognises kRoad in the same way.
    bool IsBuried() const { return mPlaces.mData == GetGraves().mData; }
};

struct Attack
{
    f32 mTime;   // seconds after the lamp was lit
    u32 mHerald; // the phonon that is heard from their side
    const char *mText;
    Vector3 mMarker;
    std::vector<Wave> mWaves;
    void (*mAddOpening)(EventLinkSet &links) = nullptr; // how they get in, when the first of them set out
};
}

// Builds the table anew for each caller. The order of the waves decides their ids, not their
// times: in the last attack the buried come at 45 seconds but stand behind the wave of 50.
static std::vector<Attack> MakeAttacks()
{
    // Delays count from the announcement: this attack is announced at 15 seconds, and its waves
    // start at 20, 45 and 70.
    return {{15,
             kHowlPhonon,
             "Attack.Road",
             At(0, -38, 2),
             {{5, "Drudge", 9, 5, 2, 5, kRoad}, {30, "Marksman", 2, 2, 4, 6, kRoad}, {55, "Fuse", 2, 2, 5, 6, kRoad}},
             AddGateRising},
            {110,
             kKnockPhonon,
             "Attack.Tunnel",
             At(-11.5f, 9, 0.6f),
             {{10, "Drudge", 6, 3, 2, 5, kTunnel}, {30, "Rifleman", 2, 2, 3, 4, kTunnel}},
             AddSapBurst},
            {180,
             kStonesPhonon,
             "Attack.Wall",
             At(-4, 18.5f, 6.5f),
             {{10, "Climber", 5, 3, 3, 6, kBreaches}, {15, "Rifleman", 3, 3, 1, 2, kRoad}}},
            {250,
             kBellPhonon,
             "Attack.Captain",
             At(0, -38, 2),
             {{5, "Captain", 1, 1, 1, 1, kRoad},
              {5, "Drudge", 6, 4, 2, 5, kRoad},
              {30, "Rifleman", 3, 2, 3, 6, kRoad},
              {50, "Climber", 4, 3, 3, 6, kBreaches},
              {45, CharacterName::kBuried, 6, 3, 2, 4, GetGraves()}}}};
}

/// Each counts for the objective that announced them, if there is one.
static void WriteWave(Stream &file, LinkSets &links, u32 objective, EntityId id, EntityId firstPoint, const Wave &wave)
{
    SpawnController controller(id);
    for (u32 players = 0; players < SpawnController::kMostPlayers; ++players)
    {
        // Adds 40 percent for each further player, and the cast drops the fraction. For two
        // players a wave of 9 becomes 12, while one of 2 stays at 2.
        const f32 more = 1 + 0.4f * static_cast<f32>(players);
        controller.mLimits[players] = {static_cast<i32>(static_cast<f32>(wave.mAtOnce) * more),
                                       static_cast<i32>(static_cast<f32>(wave.mCount) * more)};
    }
    controller.mMinimumDelay = wave.mLeastPause;
    controller.mMaximumDelay = wave.mMostPause;
    // Continues the hash of the name with the ending, so that the table needs only the short
    // names.
    controller.mTemplates.GrowAndAppend({.mBlueprintName = HashNameContinue(HashName(wave.mWho), kAttackerEnding),
                                         .mBlueprintCategory = kActorCategory,
                                         .mStance = kFighting});
    for (u32 i = 0; i < wave.mPlaces.mCount; ++i)
    {
        const Vector3 &place = wave.mPlaces[i];
        SpawnPoint point(firstPoint++);
        point.mPosition = place;
        // Everybody appears facing the well in the yard.
        point.SetRotation(QuaternionFromMatrix3(BasisFromDirection(kWorldUp, kFortWell - place)));
        std::vector<EventLinkRef> events;
        // Graves lie in the yard, where a player may be looking, so these points don't ask to be
        // hidden. Instead they rest after each use, and the earth stirs when somebody comes. i is
        // the number of the grave, so the places must keep the order of GetGraves.
        if (wave.IsBuried()) // in plain sight
        {
            constexpr f32 kRest = 8; // seconds
            point.mReuseDelay = kRest;
            EventLinkSet comes;
            AddStirring(comes, i);
            events.push_back(links.Add(SpawnerEvent::kSpawned, std::move(comes)));
        }
        else
        {
            point.mSpawnPointFlags |= SpawnPoint::IsHiddenFromPlayers;
        }
        controller.mPoints.GrowAndAppend({point.GetId()});
        if (point.SetEventLinks({events.data(), static_cast<u32>(events.size())}))
        {
            WriteEntityChunk(point, 0, file);
        }
    }
    // Nobody comes until an Activate message reaches the controller.
    controller.SetEntityEnabled(false);
    EventLinkSet killed;
    // Without an objective the set stays empty, and a kill counts for nothing.
    if (objective != kNoEntity)
    {
        killed.AddLink(MessageId::IncrementObjective, objective);
    }
    const EventLinkRef link = links.Add(SpawnerEvent::kKilled, std::move(killed));
    if (controller.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(controller, 0, file);
    }
}

// Stays silent until a message addresses it; the heralds here and the horn of the relief column
// both get Trigger.
void WriteSwitchedSound(Stream &file, EntityId id, u32 phonon)
{
    SoundController controller(id);
    controller.mPhonon = phonon;
    controller.SetEntityEnabled(false);
    WriteEntityChunk(controller, 0, file);
}

std::vector<Objective::TimerEvent> WriteAssault(Stream &file, LinkSets &links)
{
    std::vector<Objective::TimerEvent> events;
    // The clock runs these sets itself, so they need no event of an entity: 0 is given for it, and
    // only the set is kept from the result.
    const auto add = [&](f32 time, EventLinkSet &&set)
    { events.push_back({.mTime = time, .mLinkSet = links.Add(0, std::move(set)).mLinkSet}); };
    const auto send = [&](f32 time, MessageId message, EntityId address)
    {
        EventLinkSet set;
        set.AddLink(message, address);
        add(time, std::move(set));
    };
    // These run on through all attacks. The id has to grow by one for each wave, as the functions
    // below count on it.
    EntityId id = kFirstControllerId, point = kFirstPointId, herald = kFirstHeraldId;
    u32 objective = FirstAttackObjective;
    for (const Attack &attack : MakeAttacks())
    {
        constexpr f32 kLongest = 12; // seconds of a herald, with its echo
        WriteSwitchedSound(file, herald, attack.mHerald);
        send(attack.mTime, MessageId::ReadyObjective, objective);
        send(attack.mTime, MessageId::Trigger, herald);
        send(attack.mTime + kLongest, MessageId::Deactivate, herald++);
        // The first attack gets no checkpoint; the others are saved at 107, 177 and 247 seconds.
        // The list isn't sorted by time: for the second attack the entry of 122 comes before that
        // of 107.
        if (objective != FirstAttackObjective)
        {
            send(attack.mTime - kSavedBefore, MessageId::RequestCheckpoint, ToGameSystem);
        }
        if (attack.mAddOpening)
        {
            EventLinkSet opening;
            attack.mAddOpening(opening);
            // The way opens together with the first wave in the list, at 20 seconds for the gate
            // and 120 for the tunnel. An attack with an opening therefore needs at least one wave,
            // and the earliest one has to stand first.
            add(attack.mTime + attack.mWaves[0].mDelay, std::move(opening));
        }
        u32 count = 0;
        for (const Wave &wave : attack.mWaves)
        {
            send(attack.mTime + wave.mDelay, MessageId::Activate, id);
            if (wave.IsBuried())
            {
                constexpr f32 kWarning = 6; // seconds
                EventLinkSet stirs;
                AddStirringOfAll(stirs);
                // The graves stir at 250 + 45 - 6 = 289 seconds, and the first of the buried come
                // at 295.
                add(attack.mTime + wave.mDelay - kWarning, std::move(stirs));
            }
            WriteWave(file, links, objective, id++, point, wave);
            // WriteWave counts points on a copy, so the ids it has used are skipped here.
            point += wave.mPlaces.mCount;
            count += static_cast<u32>(wave.mCount);
        }
        // The bell marks the attack that brings the cart, at 255 seconds. If that attack got
        // another herald, the cart would no longer start.
        if (attack.mHerald == kBellPhonon)
        {
            constexpr f32 kCartAfter = 5; // seconds
            EventLinkSet cart;
            AddStartOfCart(cart);
            events.push_back({.mTime = attack.mTime + kCartAfter, .mLinkSet = links.Add(0, std::move(cart)).mLinkSet});
        }
        // Written after the waves, because count is complete only now: 9 + 2 + 2 = 13 for the
        // first attack. The number must be the one that ReadyObjective and the kills of its waves
        // address.
        WriteObjective(file, {objective++, attack.mText, count, {{attack.mMarker, {}}}}, {});
    }
    return events;
}

void WriteAmbush(Stream &file, LinkSets &links)
{
    // No clock entry starts this wave: it waits for an Activate message to kCellarAmbush.
    // WriteWave doesn't read the delay, so the 0 has no effect.
    WriteWave(file, links, kNoEntity, kCellarAmbush, kFirstCellarPointId, {0, "Drudge", 3, 3, 2.5f, 4, kCellar});
}

// Stops the supply of one attack and completes its objective. Those who are already there get no
// message and fight on.
void AddEndOfAttack(EventLinkSet &links, u32 objective)
{
    EntityId id = kFirstControllerId;
    u32 number = FirstAttackObjective;
    for (const Attack &attack : MakeAttacks())
    {
        // Counts ids through the other attacks too, or the numbers would slip: the second attack
        // has 2803 and 2804.
        for (u32 wave = 0; wave < attack.mWaves.size(); ++wave, ++id)
        {
            if (number == objective)
            {
                links.AddLink(MessageId::SetMaxToSpawn, id, RelativeValuePayload{});
            }
        }
        ++number;
    }
    links.AddLink(MessageId::CompleteObjective, objective);
}

// Stops the waves that come by the road, 2800 to 2802 and 2806 to 2809, in whichever attack they
// are. Those from the tunnel, the breaches and the graves still come.
void AddCutRoad(EventLinkSet &links)
{
    EntityId id = kFirstControllerId;
    u32 objective = FirstAttackObjective;
    for (const Attack &attack : MakeAttacks())
    {
        for (const Wave &wave : attack.mWaves)
        {
            if (wave.mPlaces.mData == kRoad)
            {
                links.AddLink(MessageId::Deactivate, id);
                links.AddLink(MessageId::SetMaxToSpawn, id, RelativeValuePayload{}); // nor when it is still to begin
                links.AddLink(MessageId::SkipObjective, objective);                  // not all of them will come
            }
            // Outside the condition, since waves from elsewhere have ids as well.
            ++id;
        }
        ++objective;
    }
}

// Ends all attacks at once, whether they have begun or not, and kills whoever they have sent, with
// those of the cellar.
void AddEndOfAssault(EventLinkSet &links)
{
    EntityId id = kFirstControllerId;
    u32 objective = FirstAttackObjective;
    links.AddLink(MessageId::KillSpawned, kCellarAmbush);
    for (const Attack &attack : MakeAttacks())
    {
        links.AddLink(MessageId::SkipObjective, objective++);
        for (u32 wave = 0; wave < attack.mWaves.size(); ++wave)
        {
            // Switched off before its people are killed, so that it doesn't send others in their
            // place. The id moves on only after the second link.
            links.AddLink(MessageId::Deactivate, id);
            links.AddLink(MessageId::KillSpawned, id++);
        }
    }
}
}
