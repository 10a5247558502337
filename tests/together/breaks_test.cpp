// A connection breaks in the middle of an action. Less than a second after it is back, both machines must agree on the
// state of everybody.

#include "data/fort/fort_plan.h"
#include "entity/core/entity_lists.h"
#include "game/characters/down_rules.h"
#include "game/characters/player_spawn.h"
#include "game/weapons/item.h"
#include "tests/together/friends.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

namespace Kovra
{
namespace
{
constexpr f32 kLongestDoubt = 0.7f; // seconds, most of which a copy takes to man a gun

/// A character's state on one machine.
struct Situation
{
    EntityId mWho = kNoEntity;
    Vector3 mPlace; // of the living
    char mText[200] = {};
};

struct Situations
{
    u32 mCount = 0;
    Situation mAll[16];
};

/// withHands: includes the actions of their hands. Copies on other machines perform them later.
Situations Describe(bool withHands)
{
    Situations all;
    for (const ActorClient *character : GetActorClients())
    {
        const Item *weapon = character->GetWeaponInUse();
        const Item *item = character->GetSelectedItem();
        const bool isAlive = character->GetHealth() > 0;
        const bool isFiring = isAlive && weapon && weapon->IsAutomatic() && weapon->GetState() == ItemState::Acting;
        const bool isInHand = !character->IsCurrentWeaponPutAway();
        const bool isUsed = weapon && weapon->TestItemStateForAction(weapon->GetState(), false);
        Situation &one = all.mAll[all.mCount++ % std::size(all.mAll)];
        one.mWho = character->GetId();
        one.mPlace = isAlive ? character->GetPosition() : Vector3();
        std::snprintf(one.mText,
                      sizeof(one.mText),
                      "%s%s%s, posture %d, stance %d, gun %u, helped by %u, borne by %u, weapon %X%s, item %X%s%s",
                      isAlive ? "alive" : "dead",
                      isAlive && character->IsRagdoll() ? " but limp" : "",
                      character->mIsSearched ? ", searched" : "",
                      isAlive ? i32(character->GetPosture()) : 0,
                      isAlive ? i32(character->GetCharacterStance()) : 0,
                      character->mTurret,
                      character->mReviver,
                      character->FindBearer() ? character->FindBearer()->GetId() : 0,
                      isAlive && weapon ? weapon->GetId() : 0,
                      isFiring ? " fires" : "",
                      isAlive && item ? item->GetId() : 0,
                      !isAlive || !withHands     ? ""
                      : character->IsUsingItem() ? " in use"
                      : isUsed                   ? ", the weapon in use"
                      : isInHand                 ? ", the weapon in his hands"
                                                 : ", the weapon away",
                      isAlive && withHands && character->IsInMove() ? ", busy" : "");
    }
    return all;
}

class Breaks;

/// An action of one player, while the other one watches.
struct Deed
{
    struct Input
    {
        f32 mTime; // seconds
        u32 mKey;  // 0: the mouse
        bool mIsDown;
    };
    const char *mName;
    void (*mPrepare)(Breaks &test, u32 who);
    std::vector<Input> mInputs;
    f32 mLasts = 0.5f;                                  // seconds
    f32 mDecides = 0;                                   // when it matters whether the line is there
    void (*mHostDoes)(Breaks &test, u32 who) = nullptr; // at the beginning
    void (*mTidyUp)(Breaks &test, u32 who) = nullptr;   // for the next one
    bool (*mIsDone)(const ActorClient &one) = nullptr;  // is true of somebody on his machine afterwards
};

class Breaks : public Together
{
public:
    using Together::Get;
    using Together::Hold;
    using Together::Put;

    void Wait(f32 seconds) { mParty->Wait(seconds); }

    /// Drops all messages from these machines.
    void Silence(bool host, bool guest)
    {
        const bool isSilent[] = {host, guest};
        for (u32 i = 0; i < 2; ++i)
        {
            Get(i).Do([loss = isSilent[i] ? 1.0f : 0, i](GameDriver &)
                      { SetWire({.mDelay = kUsualLine.mDelay, .mLoss = loss}, i + 1); });
        }
    }

    /// Returns an empty text if both machines see the same.
    std::string Compare(bool withHands)
    {
        const auto describe = [withHands](GameDriver &) { return Describe(withHands); };
        const Situations host = Host().Ask(describe), guest = Guest().Ask(describe);
        std::string text;
        for (u32 i = 0; i < host.mCount; ++i)
        {
            constexpr f32 kNear = 0.5f; // metres
            const Situation &here = host.mAll[i];
            const Situation *there = std::find_if(
                guest.mAll, guest.mAll + guest.mCount, [&here](const Situation &one) { return one.mWho == here.mWho; });
            const char *seen = there == guest.mAll + guest.mCount             ? "nobody"
                               : Length3(there->mPlace - here.mPlace) > kNear ? "him elsewhere"
                                                                              : there->mText;
            if (std::string_view(here.mText) != seen)
            {
                text += "\n" + std::to_string(here.mWho) + " is " + here.mText + "; the guest has " + seen;
            }
        }
        return text;
    }

    void Feed(u32 who, const Deed::Input &input)
    {
        Get(who).Do([input](GameDriver &)
                    { input.mKey != 0 ? FeedKey(input.mKey, input.mIsDown) : FeedMouseButton(0, input.mIsDown); });
    }

    /// afterDeed: seconds between the action and the start of the break.
    void Play(const Deed &deed, u32 who, f32 afterDeed, f32 breakLasts, bool isHostSilent, bool isGuestSilent)
    {
        deed.mPrepare(*this, who);
        ASSERT_NE(See(who, who).mPosture, Posture::Down);
        const f32 breakBegins = deed.mDecides + afterDeed;
        const f32 begin = std::min(breakBegins, 0.0f) - 0.01f, breakEnds = breakBegins + breakLasts;
        const f32 end = std::max(breakEnds, deed.mLasts) + kLongestDoubt;
        for (f32 time = begin, before = begin - 1; time < end; before = time, time += Party::kFrameTime)
        {
            const auto isNow = [&](f32 moment) { return moment > before && moment <= time; };
            if (isNow(breakBegins) || isNow(breakEnds))
            {
                const bool isCut = isNow(breakBegins);
                Silence(isCut && isHostSilent, isCut && isGuestSilent);
            }
            if (isNow(0) && deed.mHostDoes)
            {
                deed.mHostDoes(*this, who);
            }
            for (const Deed::Input &input : deed.mInputs)
            {
                if (isNow(input.mTime))
                {
                    Feed(who, input);
                }
            }
            mParty->Frame();
        }
        const std::string after = std::string(deed.mName) + ", done by " + std::to_string(who) + "; a break of " +
                                  std::to_string(breakLasts) + " s from " + std::to_string(afterDeed) +
                                  " s on, silent: " + (isHostSilent ? "host " : "") + (isGuestSilent ? "guest" : "");
        EXPECT_EQ(Compare(false), "") << after;
        mParty->Wait(2);
        std::string differs = Compare(true);
        for (f32 time = 0; time < 0.5f && !differs.empty(); time += 0.1f)
        {
            mParty->Wait(0.1f); // the guest hears a little later of a move that has just begun
            differs = Compare(true);
        }
        EXPECT_EQ(differs, "") << "for long: " << after;
        const auto isDone = [question = deed.mIsDone](GameDriver &)
        {
            bool is = !question;
            for (const ActorClient *character : GetActorClients())
            {
                is = is || question(*character);
            }
            return is;
        };
        EXPECT_TRUE(Get(who).Ask(isDone)) << "not done: " << after;
        if (deed.mTidyUp)
        {
            deed.mTidyUp(*this, who);
        }
    }

    /// Protects the player, so that grenades and mines don't affect the result.
    void Protect(u32 who, f32 seconds)
    {
        Host().Do([id = mCharacters[who], seconds](GameDriver &) { FindActor(id)->mDowned.mProtectionTime = seconds; });
    }

    void BringDown(u32 who)
    {
        Protect(who, 0);
        Host().Do([id = mCharacters[who]](GameDriver &)
                  { SendDamageEvent(MakeDamageEvent(HashName("Bullet"), id, 1000)); });
    }

    void Kill(u32 who)
    {
        Host().Do([id = mCharacters[who]](GameDriver &) { FindActor(id)->Kill(); });
    }

    void Respawn(u32 who)
    {
        const EntityId player = Get(who).Ask([](GameDriver &) { return GetLocalPlayerEntityId(); });
        Host().Do(
            [player](GameDriver &)
            {
                FindActor(FindPlayerCharacter(player))->Kill();
                SpawnPlayer(player);
            });
        mParty->Wait(1);
        mCharacters[who] = Get(who).Ask([](GameDriver &) { return FindLocalCharacter(); });
    }

    void PlayAll(const std::vector<Deed> &deeds);

    EntityId mBody = kNoEntity;
};

void StandInTheYard(Breaks &test, u32 who)
{
    test.Protect(who, 100);
    test.Put(who, kYard + kEast * (2.0f * f32(who)), kNorth);
}

void StandAtTheGun(Breaks &test, u32 who)
{
    StandInTheYard(test, 1 - who);
    test.Protect(who, 100);
    test.Put(who, kFortGunner + Vector3{0, 0, 0.8f}, kSouth);
}

void ManTheGun(Breaks &test, u32 who)
{
    StandAtTheGun(test, who);
    test.Hold(who, 'E', 0.1f);
    test.Wait(1.7f);
}

void LayOneDown(Breaks &test, u32 who)
{
    StandInTheYard(test, who);
    test.mBody = test.Get(0).Ask(
        [](GameDriver &)
        {
            Actor *drudge = nullptr;
            for (u32 i = 0; i < 60 && !(drudge && drudge->IsDown()); ++i)
            {
                if (drudge)
                {
                    DestroyEntityAndNotify(*drudge);
                }
                gDownRules = {.mIsExtended = true, .mSecondChance = 100, .mSecondTimer = 1000};
                drudge = &AddEnemy("Drudge", kYard + kNorth * 8);
                drudge->SetAiPaused(true);
                DamageEvent shot = MakeDamageEvent(HashName("Bullet"), drudge->GetId(), 500, FindLocalCharacter());
                shot.mBone = 3; // into the chest
                shot.mPosition = drudge->GetPosition() + kWorldUp;
                SendDamageEvent(shot);
            }
            EXPECT_TRUE(drudge->IsDown());
            return drudge->GetId();
        });
    test.Wait(4);
}

void AddRifleman(Breaks &test, u32 who)
{
    StandInTheYard(test, 1 - who);
    StandInTheYard(test, who);
    test.mBody = test.Get(0).Ask(
        [who](GameDriver &)
        {
            gDownRules = {}; // he is to stay dead
            Actor &rifleman = AddEnemy("Rifleman", kYard + kEast * (2.0f * f32(who)) + kNorth);
            rifleman.SetAiPaused(true);
            return rifleman.GetId();
        });
    test.Wait(1);
}

void StandBehindAGuard(Breaks &test, u32 who)
{
    AddRifleman(test, who);
    test.Get(0).Do([id = test.mBody](GameDriver &)
                   { gLogicHooks.mPlaceObject(id, FindActor(id)->GetPosition(), MatrixFromDirection(kNorth)); });
    test.Wait(0.2f); // then he turns back to him
}

void StandBeforeTheDead(Breaks &test, u32 who)
{
    AddRifleman(test, who);
    test.Get(0).Do([id = test.mBody](GameDriver &) { FindActor(id)->Kill(); });
    test.Wait(2);
}

void SearchTheDead(Breaks &test, u32 who)
{
    StandBeforeTheDead(test, who);
    test.Hold(who, 'E', 0.3f);
    test.Wait(3);
}

void CarryTheDead(Breaks &test, u32 who)
{
    SearchTheDead(test, who);
    test.Hold(who, 'E', 0.3f);
    test.Wait(3);
}

void LetHimRise(Breaks &test, u32)
{
    test.Get(0).Do([id = test.mBody](GameDriver &) { FindActor(id)->mDowned.mDownTimer = 0.001f; });
}

void LeaveTheGun(Breaks &test, u32 who)
{
    test.Hold(who, 'E', 0.1f);
    test.Wait(1.7f);
}

void StandBesideAFallenFriend(Breaks &test, u32 who)
{
    test.Protect(who, 100);
    test.Put(1 - who, kYard, kNorth);
    test.Put(who, kYard + kNorth * 1.5f, kSouth);
    test.BringDown(1 - who);
    test.Wait(1.5f);
}

void StandOnTheHoist(Breaks &test, u32 who)
{
    StandInTheYard(test, 1 - who);
    test.Put(who, kFortHoist + kWorldUp * 0.05f, kNorth);
}

void ClearBodyAway(Breaks &test, u32)
{
    test.Get(0).Do([id = test.mBody](GameDriver &) { DestroyEntityAndNotify(*FindEntity(id)); });
    test.Wait(0.5f);
}

std::vector<Deed::Input> Press(u32 key, f32 seconds = 0.1f)
{
    return {{0, key, true}, {seconds, key, false}};
}
}

/// ONLY=grenade plays one of the actions, ALL=1 each of them with every break.
void Breaks::PlayAll(const std::vector<Deed> &deeds)
{
    constexpr struct
    {
        f32 mBegins, mLasts;
        bool mIsHostSilent, mIsGuestSilent;
    } kBreaks[] = {{-0.1f, 0.3f, true, true},
                   {0.1f, 0.7f, true, true},
                   {-0.1f, 1.5f, true, true},
                   {0.3f, 0.5f, true, true},
                   {-0.2f, 5, true, true},
                   {-0.1f, 1, true, false},
                   {-0.1f, 1, false, true}};
    const char *all = std::getenv("ALL");
    u32 next = 0;
    const char *only = std::getenv("ONLY");
    for (const Deed &deed : deeds)
    {
        if (only && !std::strstr(deed.mName, only))
        {
            continue;
        }
        for (const u32 who : {0u, 1u})
        {
            for (u32 i = 0; i < (all ? std::size(kBreaks) : 1); ++i)
            {
                const auto &line = kBreaks[next++ % std::size(kBreaks)];
                Play(deed, who, line.mBegins, line.mLasts, line.mIsHostSilent, line.mIsGuestSilent);
            }
        }
    }
}

TEST_F(Breaks, AllAgreeAtOnceAfterwards)
{
    Begin(2, {.mDelay = kUsualLine.mDelay});
    const auto respawn = [](Breaks &test, u32 who) { test.Respawn(who); };
    const std::vector<Deed> deeds = {
        {"changes the weapon",
         StandInTheYard,
         Press('2'),
         1.5f,
         0,
         nullptr,
         [](Breaks &test, u32 who) { test.Hold(who, '1', 0.1f), test.Wait(1.5f); }},
        {"lies down",
         StandInTheYard,
         Press('X'),
         1.5f,
         0,
         nullptr,
         [](Breaks &test, u32 who) { test.Hold(who, 'X', 0.1f), test.Wait(1.5f); }},
        {"mans the gun", StandAtTheGun, Press('E'), 1.7f, 0, nullptr, LeaveTheGun},
        {"leaves the gun", ManTheGun, Press('E'), 1.7f},
        {"fires the gun", ManTheGun, Press(0, 0.4f), 0.5f, 0.2f, nullptr, LeaveTheGun},
        {"throws a grenade",
         [](Breaks &test, u32 who) { StandInTheYard(test, who), test.Hold(who, '4', 0.1f), test.Wait(0.3f); },
         Press('G', 0.7f),
         2},
        {"lays a mine",
         [](Breaks &test, u32 who) { StandInTheYard(test, who), test.Hold(who, '5', 0.1f), test.Wait(0.3f); },
         Press('G', 1.8f),
         3.2f},
        {"sees somebody rise", LayOneDown, {}, 3, 0, LetHimRise, ClearBodyAway},
        {"helps a friend up", StandBesideAFallenFriend, Press('E', 5.7f), 7, 5.2f},
        {"goes down", StandInTheYard, {}, 3, 0, [](Breaks &test, u32 who) { test.BringDown(who); }, respawn},
        {"dies", StandInTheYard, {}, 1, 0, [](Breaks &test, u32 who) { test.Kill(who); }, respawn},
    };
    PlayAll(deeds);
    ExpectSilence();
}

TEST_F(Breaks, AllAgreeOnMovesAfterwards)
{
    Begin(2, {.mDelay = kUsualLine.mDelay});
    PlayAll({
        {.mName = "searches",
         .mPrepare = StandBeforeTheDead,
         .mInputs = Press('E', 0.3f),
         .mLasts = 3,
         .mTidyUp = ClearBodyAway,
         .mIsDone = [](const ActorClient &one) { return one.mIsSearched; }},
        {.mName = "picks somebody up",
         .mPrepare = SearchTheDead,
         .mInputs = Press('E', 0.3f),
         .mLasts = 3,
         .mTidyUp = ClearBodyAway,
         .mIsDone = [](const ActorClient &one) { return one.FindBearer() != nullptr; }},
        {.mName = "puts somebody down",
         .mPrepare = CarryTheDead,
         .mInputs = Press('E', 0.3f),
         .mLasts = 2.5f,
         .mTidyUp = ClearBodyAway,
         .mIsDone = [](const ActorClient &one) { return one.mIsSearched && !one.FindBearer(); }},
        {.mName = "kills silently",
         .mPrepare = StandBehindAGuard,
         .mInputs = Press('E'),
         .mLasts = 3,
         .mTidyUp = ClearBodyAway,
         .mIsDone = [](const ActorClient &one) { return !one.IsAlive(); }},
        {.mName = "takes cover",
         .mPrepare =
             [](Breaks &test, u32 who) {
                 test.Put(who, {-5.5f, 0, -1.6f}, kNorth);
             },
         .mInputs = Press('Q'),
         .mLasts = 1.2f,
         .mTidyUp = [](Breaks &test, u32 who) { test.Hold(who, 'Q', 0.1f), test.Wait(1); },
         .mIsDone = [](const ActorClient &one) { return one.IsSimulatedHere() && one.HasStance(); }},
        {.mName = "vaults",
         .mPrepare =
             [](Breaks &test, u32 who) {
                 StandInTheYard(test, 1 - who), test.Put(who, {8.2f, 0, 2.2f}, kNorth);
             },
         .mInputs = Press(kKeySpace),
         .mLasts = 1.6f,
         .mIsDone = [](const ActorClient &one) { return one.IsSimulatedHere() && one.GetPosition().z > 3.5f; }},
        {.mName = "rides the hoist",
         .mPrepare = StandOnTheHoist,
         .mInputs = Press('E'),
         .mLasts = 5.5f,
         .mTidyUp = [](Breaks &test, u32 who) { test.Hold(who, 'E', 0.1f), test.Wait(5.5f); },
         .mIsDone = [](const ActorClient &one)
         { return one.IsSimulatedHere() && kFortHoist.y - one.GetPosition().y > 2; }},
    });
    ExpectSilence();
}
}
