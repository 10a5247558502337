// Characters without a screen: effects of hits, going down and getting up, saving and sending.

#include "core/streams/packed_values.h"
#include "entity/classes/logic/flow_graph_properties.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor_state.h"
#include "game/characters/kill_report.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "game/characters/reference_points.h"
#include "game/moves/player/player_object.h"
#include "game/objects/explosion.h"
#include "game/objects/markup_volume.h"
#include "game/objects/team_beams.h"
#include "game/weapons/item.h"
#include "play/game_rules.h"
#include "play/level_state.h"
#include "render/glow/light_shafts.h"
#include "resources/blueprints/damage_types.h"
#include "tests/game/character_fixture.h"

namespace Kovra
{
namespace
{
using Characters = CharacterTest;

struct HitCase
{
    const char *mName;
    CharacterType mType;
    bool mIsPlayer;
    u32 mPlayers; // of a co-operative game; 0: the campaign
    f32 mHealth;
    f32 mAmount;
    NameHash mDamage;
    void (*mPrepare)(Actor &actor, DamageEvent &event);
    f32 mHealthAfter;
    Posture mPosture;
    const char *mTold;
};
}

TEST_F(Characters, HitsDoWhatTheRulesSay)
{
    using enum CharacterType;
    const auto nothing = [](Actor &, DamageEvent &) {};
    const HitCase cases[] = {
        {"wound", Ordinary, false, 0, 100, 40, kBullet, nothing, 60, Posture::Stand, "h"},
        {"death, with a cry", Ordinary, false, 0, 100, 100, kBullet, nothing, 0, Posture::Stand, "h"},
        {"quiet death",
         Ordinary,
         false,
         0,
         100,
         100,
         kBullet,
         [](Actor &, DamageEvent &event) { event.mIsQuiet = 1; },
         0,
         Posture::Stand,
         "hn"},
        {"the big one loses a fifth", Big, false, 0, 100, 50, kBullet, nothing, 80, Posture::Stand, "h"},
        {"and then the rest of the next", Big, false, 0, 50, 50, kBullet, nothing, 40, Posture::Stand, "h"},
        {"invulnerable",
         Ordinary,
         false,
         0,
         100,
         500,
         kBullet,
         [](Actor &actor, DamageEvent &) { actor.SetAiInvulnerable(true); },
         100,
         Posture::Stand,
         "h"},
        {"player alone", Ordinary, true, 0, 100, 100, kBullet, nothing, 0, Posture::Stand, "h"},
        {"what doesn't hurt players", Ordinary, true, 0, 100, 100, kHarmless, nothing, 100, Posture::Stand, "h"},
        {"player without friends", Ordinary, true, 1, 100, 100, kBullet, nothing, 0, Posture::Stand, "h"},
        {"a blow doesn't put him down", Ordinary, true, 2, 100, 30, kMeleeDamage, nothing, 70, Posture::Stand, "h"},
        {"player with a friend goes down", Ordinary, true, 2, 100, 100, kBullet, nothing, 50, Posture::Down, "dh"},
        {"is hit again there",
         Ordinary,
         true,
         2,
         50,
         100,
         kBullet,
         [](Actor &actor, DamageEvent &) { actor.SetActorConditionState(Posture::Down); },
         2,
         Posture::Down,
         "ah"},
        {"friends don't hurt each other",
         Ordinary,
         true,
         2,
         100,
         100,
         kBullet,
         [](Actor &, DamageEvent &event) {
             event.mInstigator = AddCharacter(kSecondPlayer, {5, 0, 0}).GetId();
         },
         100,
         Posture::Stand,
         ""},
    };
    for (const HitCase &hit : cases)
    {
        SCOPED_TRACE(hit.mName);
        gGameSettings.mIsCampaign = hit.mPlayers == 0;
        if (hit.mPlayers == 2)
        {
            CreatePlayerInfo(kSecondPlayer, 0, kNoTeam, 0);
        }
        Actor &actor = AddCharacter(hit.mIsPlayer ? kFirstPlayer : kNoEntity);
        actor.SetCharacterType(hit.mType);
        actor.SetHealth(hit.mHealth);
        DamageEvent event = MakeDamageEvent(hit.mDamage, actor.GetId(), hit.mAmount);
        event.mDirection = event.mNormal = {0, 0, 1};
        hit.mPrepare(actor, event);
        sTold.clear();
        SendDamageEvent(event);
        EXPECT_EQ(actor.GetHealth(), hit.mHealthAfter);
        EXPECT_EQ(actor.GetPosture(), hit.mPosture);
        EXPECT_EQ(sTold, hit.mTold);
        const ActorClient *client = actor.FindClient();
        ASSERT_NE(client, nullptr);
        Play(0.1f);
        EXPECT_EQ(client->IsAlive(), hit.mHealthAfter > 0);
        EXPECT_EQ(client->GetPosture(), hit.mPosture);
        for (Actor *each : GetActors())
        {
            DestroyEntityAndNotify(*each);
        }
        for (PlayerInfo *each : GetPlayerInfos())
        {
            DestroyEntityAndNotify(*each);
        }
        FlushDestroyQueue();
    }
}

TEST_F(Characters, NobodyStaysBeingRevivedWhenTheHelperIsGone)
{
    gGameSettings.mIsCampaign = false;
    enum class End
    {
        Finishes,
        StopsHelping,
        HelperDies,
        HelperLeaves,
    };
    for (const End end : {End::Finishes, End::StopsHelping, End::HelperDies, End::HelperLeaves})
    {
        for (const f32 after : {0.0f, 2.0f, 4.9f})
        {
            SCOPED_TRACE(static_cast<int>(end) * 10 + static_cast<int>(after));
            Actor &victim = AddCharacter(kFirstPlayer), &helper = AddCharacter(kSecondPlayer, {2, 0, 0});
            SendDamageEvent(MakeDamageEvent(kBullet, victim.GetId(), 500));
            ASSERT_EQ(victim.GetPosture(), Posture::Down);
            Send(helper.GetId(), MessageId::StartReviving, WordPayload{victim.GetId()});
            ASSERT_TRUE(victim.IsBeingRevived());
            Play(after);
            if (end == End::StopsHelping)
            {
                Send(helper.GetId(), MessageId::StopReviving);
            }
            else if (end == End::HelperDies)
            {
                helper.Kill();
            }
            else if (end == End::HelperLeaves)
            {
                DestroyEntityAndNotify(helper);
            }
            Play(end == End::Finishes ? 6 : 0.1f);
            EXPECT_FALSE(victim.IsBeingRevived());
            EXPECT_EQ(victim.GetPosture(), end == End::Finishes ? Posture::Stand : Posture::Down);
            EXPECT_GT(victim.GetHealth(), 0);
            if (end != End::Finishes)
            {
                Play(21);
                EXPECT_EQ(victim.GetHealth(), 0); // nobody came in time
            }
            for (Actor *each : GetActors())
            {
                DestroyEntityAndNotify(*each);
            }
            FlushDestroyQueue();
        }
    }
}

TEST_F(Characters, PlayerGetsAnotherOneOnlyWhenHisIsDead)
{
    StartCharacters();
    (new StartPoint(700))->ReapplyState();
    Actor &first = AddCharacter(kFirstPlayer);
    const EntityId before = first.GetId();
    EXPECT_FALSE(SpawnPlayer(kFirstPlayer));
    EXPECT_EQ(FindPlayerCharacter(kFirstPlayer), before);
    first.SetHealth(0);
    EXPECT_TRUE(SpawnPlayer(kFirstPlayer));
    EXPECT_NE(FindPlayerCharacter(kFirstPlayer), before);
    gLogicHooks = {};
}

TEST_F(Characters, LevelsCanAskForTheHealthOfAPlayer)
{
    constexpr NameHash kHealth = 0x4E55459D;
    AddCharacter(kFirstPlayer).SetHealth(40);
    TypedValue health;
    EXPECT_TRUE(GetSourceProperty(kFirstPlayerSource, kHealth, health));
    EXPECT_TRUE(health.Equals(MakeFloatValue(40)));
}

TEST_F(Characters, RecordIsReadAndWrittenAgainAndRefusedWhenItIsCutShort)
{
    Actor &actor = AddCharacter(kFirstPlayer, {1, 0, 2});
    actor.mItems.GiveItem(kBandage);
    actor.SetActorConditionState(Posture::Crouch);
    actor.SetHealth(35);
    actor.Heal(40, 3);
    const std::vector<u8> record = Save(actor);
    for (u32 size = 0; size <= record.size(); ++size)
    {
        Actor copy(kNoEntity);
        MemoryStream stream(record.data(), size);
        copy.Read(stream);
        ASSERT_EQ(stream.HasFailed(), size != record.size()) << size << " of " << record.size();
        if (size == record.size())
        {
            EXPECT_EQ(Save(copy), record);
            EXPECT_EQ(copy.GetPosture(), Posture::Crouch);
            EXPECT_EQ(copy.mItems.GetCurrentCategoryItem(kItemGroup)->GetCount(), 2u);
        }
    }
}

TEST_F(Characters, ExplosionsTravelInTheOrderThatAllMachinesRead)
{
    gGameSettings.mIsCampaign = false;
    gGameSettings.mIsAdversarial = true;
    const ExplosionRecord blast = {.mDamageType = kBullet,
                                   .mItem = 0x12345678,
                                   .mInstigator = kFirstPlayer,
                                   .mShot = 513,
                                   .mDamage = 150,
                                   .mImpulse = -2.5f,
                                   .mIgnored = 12345,
                                   .mInnerRadius = 2,
                                   .mOuterRadius = 6,
                                   .mPosition = {3, -1, 5}};
    u8 buffer[80] = {};
    BitWriter expected(buffer);
    WritePackedFloat(expected, 2);
    WritePackedFloat(expected, 6);
    expected.PackBits(1, 1);
    WritePackedVector3(expected, {3, -1, 5});
    expected.PackBits(0, 1);
    expected.PackBits(0b0000000010'10000'1, 16);
    WriteEntityIdBits(expected, 12345);
    expected.PackBits(0, 1);
    expected.PackBits(GetDamageTypeNumber(kBullet), GetDamageTypeBits());
    expected.PackBits(1, 1);
    expected.PackBits(0x12345678, 32);
    WriteEntityIdBits(expected, kNoEntity);
    WriteEntityIdBits(expected, kFirstPlayer);
    expected.PackBits(513, 16);
    WritePackedFloat(expected, 150);

    EntityMessage *message = CreateExplosionMessage(blast);
    ASSERT_TRUE(message);
    const Span<const u8> bits = expected.GetBitStreamBytes();
    const u8 *sent = static_cast<const u8 *>(message->mPayload);
    EXPECT_EQ(std::vector<u8>(sent, sent + message->mPayloadSize), std::vector<u8>(bits.begin(), bits.end()));
    ExplosionRecord again;
    ASSERT_TRUE(ReadExplosionRecord(*message, again));
    EXPECT_EQ(std::tuple(again.mDamageType, again.mItem, again.mInstigator, again.mIgnored, again.mShot),
              std::tuple(blast.mDamageType, blast.mItem, blast.mInstigator, blast.mIgnored, blast.mShot));
    EXPECT_EQ(std::tuple(again.mDamage, again.mImpulse, again.mOuterRadius), std::tuple(150.0f, -2.5f, 6.0f));
    ReleaseEntityMessage(message);
}

TEST_F(Characters, PackedMessagesComeBackAndCutOnesAreRefused)
{
    gGameSettings.mIsCampaign = false;
    gGameSettings.mIsAdversarial = true;
    DamageRecord hit = MakeDamageRecord(MakeDamageEvent(kBullet, 12345, 37.5f, kFirstPlayer));
    hit.mDirection = hit.mNormal = {0, 0, 1};
    hit.mBone = 7;
    hit.mPart = 3;
    hit.mHitsBelly = 1;
    hit.mWasDown = 1;
    CharacterStateRecord state;
    state.mLookDirection = {0, 0, 1};
    state.mPosition = {3, -1, 5};
    state.mSpeedClass = 3;
    state.mIsCrouched = 1;
    state.mLevelCheck = CharacterStateRecord::SameLevel;
    EntityMessage *packedHit = CreateDamageRecordMessage(hit), *packedState = CreateCharacterStateMessage(state);
    ASSERT_TRUE(packedHit && packedState);
    ASSERT_EQ(packedHit->mId, MessageId::PackedDamageTaken);
    ASSERT_EQ(packedState->mId, MessageId::PackedPlayerState);

    DamageRecord hitAgain;
    ASSERT_TRUE(ReadDamageRecord(*packedHit, hitAgain));
    EXPECT_EQ(hitAgain.mType, kBullet);
    EXPECT_EQ(hitAgain.mTarget, 12345u);
    EXPECT_EQ(hitAgain.mAmount, 37.5f);
    EXPECT_EQ(std::tuple(hitAgain.mBone, hitAgain.mPart, hitAgain.mHitsBelly, hitAgain.mWasDown),
              std::tuple(7, 3, 1, 1u));
    CharacterStateRecord stateAgain;
    ASSERT_TRUE(ReadCharacterStateMessage(*packedState, stateAgain));
    EXPECT_LT(Length3(stateAgain.mPosition - state.mPosition), 0.02f);
    EXPECT_EQ(std::tuple(stateAgain.mSpeedClass, stateAgain.mIsCrouched, stateAgain.mIsProne), std::tuple(3u, 1, 0));

    EXPECT_EQ(stateAgain.mLevelCheck, CharacterStateRecord::SameLevel);
    gLevelProgress.mDigest[0] ^= 1;
    ASSERT_TRUE(ReadCharacterStateMessage(*packedState, stateAgain));
    EXPECT_FALSE(HasSameData(stateAgain)) << "he plays another level";
    gLevelProgress.mDigest[0] ^= 1;

    for (EntityMessage *message : {packedHit, packedState})
    {
        for (const u32 whole = message->mPayloadSize; message->mPayloadSize > 0;)
        {
            --message->mPayloadSize;
            const bool isRead = message == packedHit ? ReadDamageRecord(*message, hitAgain)
                                                     : ReadCharacterStateMessage(*message, stateAgain);
            EXPECT_FALSE(isRead) << message->mPayloadSize << " of " << whole;
        }
        ReleaseEntityMessage(message);
    }
}

TEST_F(Characters, BandageIsUsedUpInAllCopiesAndHeals)
{
    Actor &actor = AddCharacter();
    ChangeInventoryItem(actor.mItems, kItemGroup, kBandage, 0);
    Item *mirror = actor.mItems.FindItem(kItemGroup, kBandage);
    const ActorClient *client = actor.FindClient();
    Item *decider = client->mItems.FindItem(kItemGroup, kBandage);
    ASSERT_TRUE(mirror && decider && client->mItems.HasAuthority());
    EXPECT_TRUE(UseInventoryItem(mirror->GetCategory(), kBandage)); // as AI asks
    Play(0.5f);
    EXPECT_EQ(decider->GetState(), ItemState::Ready);
    EXPECT_EQ(mirror->GetState(), ItemState::Ready);

    SendDamageEvent(MakeDamageEvent(kBullet, actor.GetId(), 50));
    Play(0.1f);
    EXPECT_TRUE(mirror->RequestWeaponAction(1, 0));
    Play(0.5f);
    EXPECT_EQ(actor.GetHealth(), 80);
    for (const Item *item : {decider, mirror})
    {
        EXPECT_EQ(item->GetCount(), 1u);
        EXPECT_EQ(item->GetState(), ItemState::Ready);
    }

    actor.SetHealth(10);
    actor.Heal(40, 1);
    Play(0.5f);
    actor.Heal(40, 1);
    Play(1.5f);
    EXPECT_NEAR(actor.GetHealth(), 90, 1) << "the second one adds to the first";
}

TEST_F(Characters, KillsOfAnotherTeamAreReportedToTheirPlayer)
{
    static u32 sReports;
    gMessageHooks.mWorldMessage = [](const EntityMessage &message)
    {
        const auto *report = message.mId == MessageId::KillReport ? message.GetPayload<KillReport>() : nullptr;
        sReports += report && message.mAddress == kFirstPlayer && report->mIsCharacter == 1 && report->mDistance > 4;
        return false;
    };
    const NameHash ours = HashName("Ours"), theirs = HashName("Theirs");
    const struct
    {
        bool mIsPlayers;
        NameHash mTeam;
        f32 mAmount;
        u32 mReports;
    } cases[] = {{true, theirs, 200, 1}, {true, theirs, 50, 0}, {true, ours, 200, 0}, {false, theirs, 200, 0}};
    for (const auto &[isPlayers, team, amount, reports] : cases)
    {
        Actor &killer = AddCharacter(isPlayers ? kFirstPlayer : kNoEntity),
              &victim = AddCharacter(kNoEntity, {5, 0, 0});
        killer.SetTeam(ours);
        victim.SetTeam(team);
        sReports = 0;
        SendDamageEvent(MakeDamageEvent(kBullet, victim.GetId(), amount, killer.GetId()));
        EXPECT_EQ(sReports, reports);
    }
}

TEST_F(Characters, ReportsSayHowTheVictimLay)
{
    static u32 sFlags;
    gMessageHooks.mWorldMessage = [](const EntityMessage &message)
    {
        const auto *report = message.mId == MessageId::KillReport ? message.GetPayload<KillReport>() : nullptr;
        sFlags = report ? report->mFlags : sFlags;
        return false;
    };
    const struct
    {
        void (*mPrepare)(DownedState &downed);
        u32 mFlags;
    } cases[] = {
        {[](DownedState &) {}, 0},
        {[](DownedState &downed) { downed.mIsInLastStand = true; }, KillReport::InLastStand | KillReport::LiesForGood},
        {[](DownedState &downed) { downed.mIsLying = true; }, KillReport::Lies | KillReport::LiesForGood},
        {[](DownedState &downed) { downed.mCount = 2; }, KillReport::HadRisen}};
    for (const auto &[prepare, flags] : cases)
    {
        Actor &killer = AddCharacter(kFirstPlayer), &victim = AddCharacter(kNoEntity, {5, 0, 0});
        killer.SetTeam(HashName("Ours"));
        prepare(victim.mDowned);
        sFlags = ~0u;
        SendDamageEvent(MakeDamageEvent(kBullet, victim.GetId(), 200, killer.GetId()));
        EXPECT_EQ(sFlags, flags);
        EXPECT_EQ(victim.GetHealth(), 0);
        EXPECT_FALSE(victim.IsDown());
    }
}

TEST_F(Characters, LastStandEndsByItself)
{
    Actor &enemy = AddCharacter();
    enemy.SetHealth(0);
    enemy.mDowned.mIsInLastStand = true;
    enemy.mDowned.mDownTimer = 2;
    Play(1);
    EXPECT_TRUE(enemy.IsDown());
    Play(2);
    EXPECT_FALSE(enemy.IsDown());
}

TEST_F(Characters, DieOfFireAsOfAnyHit)
{
    using Data = BlueprintAttributeData;
    constexpr NameHash kFire = HashName("Fire"), kColdFire = HashName("ColdFire");
    const Data fire[] = {Data::Float(DamageTypeAttribute::kLastingTime, 1),
                         Data::Float(DamageTypeAttribute::kLastingTotal, 150)};
    const Data sparesPlayers[] = {Data::Bool(DamageTypeAttribute::kHurtsPlayers, false)};
    LoadBlueprints(kDamageTypeCategory, {{kBase, 0, {}}, {kFire, kBase, fire}, {kColdFire, kFire, sparesPlayers}});
    FreeDamageTypeIndex();
    BuildDamageTypeIndex();
    static EntityId sVictim;
    gMessageHooks.mWorldMessage = [](const EntityMessage &message)
    {
        const auto *report = message.mId == MessageId::KillReport ? message.GetPayload<KillReport>() : nullptr;
        sVictim = report ? report->mVictim : sVictim;
        return false;
    };
    gGameSettings.mIsCampaign = false;
    Actor &player = AddCharacter(kFirstPlayer), &enemy = AddCharacter(kNoEntity, {5, 0, 0});
    CreatePlayerInfo(kSecondPlayer, 0, kNoTeam, 0);
    player.SetTeam(HashName("Ours"));
    SendDamageEvent(MakeDamageEvent(kFire, enemy.GetId(), 1, player.GetId()));
    SendDamageEvent(MakeDamageEvent(kColdFire, player.GetId(), 1));
    Play(1);
    EXPECT_EQ(enemy.GetHealth(), 0);
    EXPECT_EQ(sVictim, enemy.GetId()) << "counts for whoever set him on fire";
    EXPECT_EQ(player.GetHealth(), 100);
    SendDamageEvent(MakeDamageEvent(kFire, player.GetId(), 1));
    Play(1.5f);
    EXPECT_EQ(player.GetPosture(), Posture::Down) << "his friend can help him up";
    EXPECT_EQ(player.GetHealth(), 50);
}

TEST_F(Characters, TablesOfDamageCountForDerivedTypes)
{
    constexpr NameHash kTable = HashName("Table"), kTracer = HashName("Tracer"), kBlow = HashName("Blow");
    const BlueprintAttributeData half = BlueprintAttributeData::Float(kBullet, 0.5f);
    LoadBlueprints(kDamageTableCategory, {{kTable, 0, {&half, 1}}});
    LoadBlueprints(kDamageTypeCategory,
                   {{kBase, 0, {}}, {kBullet, kBase, {}}, {kTracer, kBullet, {}}, {kBlow, kBase, {}}});
    EXPECT_EQ(LookupDamageTableMultiplier(kTable, kTracer), 0.5f);
    EXPECT_EQ(LookupDamageTableMultiplier(kTable, kBlow), 0);
}

TEST_F(Characters, EnemiesAreWorthLessWithEachCall)
{
    const BlueprintAttributeData worth[] = {BlueprintAttributeData::Float(ActorAttribute::kScore, 100)};
    LoadBlueprints(kActorCategory, {{HashName("Prize"), 0, worth}});
    static f32 sValue;
    gMessageHooks.mWorldMessage = [](const EntityMessage &message)
    {
        const auto *report = message.mId == MessageId::KillReport ? message.GetPayload<KillReport>() : nullptr;
        sValue = report ? report->mValue : sValue;
        return false;
    };
    Actor &killer = AddCharacter(kFirstPlayer);
    killer.SetTeam(HashName("Ours"));
    const auto kill = [&]
    {
        Actor &victim = AddCharacter(kNoEntity, {5, 0, 0});
        victim.mBlueprintName = HashName("Prize");
        SendDamageEvent(MakeDamageEvent(kBullet, victim.GetId(), 200, killer.GetId()));
        return sValue;
    };
    const auto tell = [](MessageId id)
    {
        EntityMessage *message = CreateEntityMessage(id);
        EXPECT_TRUE(OnGameMessageReceived(*message));
        ReleaseEntityMessage(message);
    };
    EXPECT_FLOAT_EQ(kill(), 100);
    tell(MessageId::LowerKillFactor);
    EXPECT_FLOAT_EQ(kill(), 90);
    tell(MessageId::ResetKillFactor);
    EXPECT_FLOAT_EQ(kill(), 100);
}

TEST_F(Characters, HealthComesBackOrRunsOutAtItsRate)
{
    Actor &actor = AddCharacter();
    const struct
    {
        const char *mName;
        f32 mHealth;
        HealthChange mChange;
        u32 mSteps; // of half a second
        f32 mAfter;
        bool mIsRunning;
    } cases[] = {
        {"first part", 50, {.mAmount = 10, .mDuration = 2}, 1, 52.5f, true},
        {"all of it", 50, {.mAmount = 10, .mDuration = 2}, 4, 60, false},
        {"no more than the maximum", 96, {.mAmount = 10, .mDuration = 2}, 2, 100, false},
        {"at once", 50, {.mAmount = 10}, 1, 60, false},
        {"the dead stay dead", 0, {.mAmount = 10}, 1, 0, true},
        {"drains", 50, {.mDrains = true, .mAmount = 10, .mDuration = 2}, 2, 45, true},
        {"down to the floor", 50, {.mDrains = true, .mAmount = 10, .mDuration = 2, .mFloor = 46}, 2, 45, false},
        {"gets some back first",
         50,
         {.mAddsAtOnce = true, .mDrains = true, .mAmount = 10, .mDuration = 2},
         2,
         57.5f,
         true},
    };
    for (const auto &row : cases)
    {
        SCOPED_TRACE(row.mName);
        actor.SetHealth(row.mHealth);
        actor.mHealthChange = row.mChange;
        actor.mHealthChange.mIsRunning = true;
        for (u32 step = 0; step < row.mSteps && actor.mHealthChange.mIsRunning; ++step)
        {
            actor.RefillGauge(0.5f);
        }
        EXPECT_FLOAT_EQ(actor.GetHealth(), row.mAfter);
        EXPECT_EQ(actor.mHealthChange.mIsRunning, row.mIsRunning);
    }
}

TEST_F(Characters, RegionsMarkWhoIsInThem)
{
    const BlueprintAttributeData switches[] = {BlueprintAttributeData::Bool(0x18321BFD, true),
                                               BlueprintAttributeData::Bool(0xF8077D64, true)};
    LoadBlueprints(kPhysicalObjectCategory, {{HashName("Thicket"), 0, switches}});
    auto *thicket = new MarkupVolume(kNoEntity);
    thicket->mShapes.AddShape(new VolumeSphere({10, 0, 0}, 3));
    thicket->mBlueprintName = HashName("Thicket");
    thicket->mBlueprintCategory = kPhysicalObjectCategory;
    thicket->ReapplyState();
    Actor &actor = AddCharacter();
    for (const f32 x : {0.0f, 10.0f, 0.0f})
    {
        actor.SetTransform({x, 0, 0}, {}, false);
        Play(0.05f);
        EXPECT_EQ(actor.mFlags.mHasLowVisibility, x == 10);
        EXPECT_EQ(actor.mFlags.mIsInMarkup, x == 10);
    }
    EXPECT_EQ(actor.mDowned.mMarkupVolume, thicket->GetId()) << "where it is looked for first";
}

TEST_F(Characters, ClientHalfSaysTheSameAfterOneState)
{
    Actor &actor = AddCharacter();
    ActorClient *client = actor.FindClient();
    ASSERT_NE(client, nullptr);
    actor.mFlags.mIsTaken = actor.mFlags.mHasSecondAppearance = true;
    actor.mFlags.mParts = 1;
    actor.mFlags.mCarriesFlag = actor.mFlags.mAimsThroughSight = true;
    actor.mAlertness = 2;
    actor.mRiding = RidesAsTankCommander;
    actor.SetHealth(42);
    for (const bool isOn : {true, false})
    {
        actor.mFlags.mIsTaken = actor.mFlags.mCarriesFlag = isOn;
        actor.SendState();
        const ActorClientFlags &told = client->mFlags;
        EXPECT_EQ(std::tuple(told.mIsTaken, told.mCarriesFlag, told.mCarriesPart, told.mHasSecondAppearance),
                  std::tuple(isOn, isOn, true, true));
        EXPECT_EQ(std::tuple(client->GetAlertness(), client->mRiding, client->GetHealth()),
                  std::tuple(Awareness::Fighting, u32(RidesAsTankCommander), 42.0f));
        EXPECT_TRUE(told.mAimsThroughSight);
    }

    // Other machines also receive the player's position and stance.
    Actor &other = AddCharacter(kSecondPlayer);
    other.SetTransform({7, -1, 2}, MatrixFromDirection({1, 0, 0}), false);
    other.SetActorConditionState(Posture::Crouch);
    other.SendState();
    client = other.FindClient();
    EXPECT_LT(Length3(client->GetPosition() - other.GetPosition()), 1e-4f);
    EXPECT_TRUE(Matrix3x3NearlyEqual(client->GetOrientation(), other.GetOrientation(), 1e-4f));
    EXPECT_EQ(client->GetPosture(), Posture::Crouch);
}

TEST_F(Characters, MatchesKeepTheirScore)
{
    gGameSettings.mIsCampaign = false;
    gGameSettings.mIsAdversarial = true;
    const BlueprintAttributeData penalty[] = {BlueprintAttributeData::Integer(0x4D1DA5E0, -5)};
    LoadBlueprints(0x72ADFECF, {{0xB30E96F3, 0, penalty}});
    const struct
    {
        GameMode mMode;
        i32 mVictimTeam;
        f32 mDistance; // 0: not through a scope
        i32 mScore, mTeamScore;
        u32 mLongest, mKills, mDeaths;
    } cases[] = {{GameMode::Deathmatch, 0, 0, 11, 0, 0, 1, 1}, // all are enemies
                 {GameMode::TeamDeathmatch, 1, 0, 11, 1, 0, 1, 1},
                 {GameMode::TeamDeathmatch, 0, 0, 5, 0, 0, 0, 0},
                 {GameMode::DistanceKing, 0, 10, 22, 0, 100, 1, 1},
                 {GameMode::DistanceKing, 0, 1e5f, 23, 0, 110, 1, 1}, // he is 5 m away
                 {GameMode::DistanceKing, 0, -1, 10, 0, 0, 1, 1},
                 {GameMode::TeamDistanceKing, 1, 10, 22, 12, 100, 1, 1},
                 {GameMode::KeepTheFlag, 1, 10, 10, 0, 100, 1, 1}};
    Actor &killer = AddCharacter(kFirstPlayer), &victim = AddCharacter(kSecondPlayer, {5, 0, 0});
    PlayerInfoRecord &own = *FindPlayerRecord(kFirstPlayer), &other = *FindPlayerRecord(kSecondPlayer);
    for (const auto &step : cases)
    {
        SCOPED_TRACE(&step - cases);
        gGameSettings.mMode = step.mMode;
        own.mTeamSlot = own.mSide = 0;
        other.mTeamSlot = other.mSide = step.mVictimTeam;
        own.mScore = other.mScore = {.mScore = 10};
        DamageEvent event = MakeDamageEvent(kBullet, victim.GetId(), 200, killer.GetId());
        event.mIsScoped = step.mDistance != 0;
        event.mDistance = step.mDistance;
        ScoreObjectKill(event);
        EXPECT_EQ(std::tuple(own.mScore.mScore, own.mScore.mTeamScores[0], other.mScore.mTeamScores[0]),
                  std::tuple(step.mScore, step.mTeamScore, step.mTeamScore));
        EXPECT_EQ(std::tuple(own.mScore.mLongestShot, u32(own.mScore.mKills), u32(other.mScore.mDeaths)),
                  std::tuple(step.mLongest, step.mKills, step.mDeaths));
    }
    ScoreObjectKill(MakeDamageEvent(kBullet, killer.GetId(), 200, killer.GetId()));
    EXPECT_EQ(own.mScore.mDeaths, 1);

    // The player who shoots the rifleman has the rifle next time.
    gGameSettings.mMode = GameMode::RifleVersusMachineGun;
    own.mSide = 0;
    other.mSide = 1;
    victim.FindClient()->mItems.GiveItem(kRifle);
    ScoreObjectKill(MakeDamageEvent(kBullet, victim.GetId(), 200, killer.GetId()));
    EXPECT_EQ(std::tuple(own.mSide, own.mTeamSlot, other.mSide, other.mTeamSlot), std::tuple(1, 1, 0, 0));
    EXPECT_EQ(killer.GetHealth(), 0);
}

TEST_F(Characters, WhoStaysDeadTooLongLeavesTheMatch)
{
    static u32 sDisconnected;
    sDisconnected = 0;
    gCharacterHooks.mDisconnectIdlePlayer = [](EntityId player) { sDisconnected += player == kSecondPlayer; };
    Actor &actor = AddCharacter(kSecondPlayer);
    PlayerInfo &info = *GetPlayerInfos().FindClassInstance(kSecondPlayer);
    const auto wait = [&info](f32 seconds)
    {
        gFrameTimer.mFrameTime = seconds;
        info.Update();
    };
    wait(200);
    EXPECT_EQ(info.GetIdleTime(), 0);
    actor.SetHealth(0);
    wait(200);
    EXPECT_EQ(sDisconnected, 0u) << "friends wait for him";
    gGameSettings.mIsCampaign = false;
    gGameSettings.mIsAdversarial = true;
    wait(1);
    EXPECT_EQ(sDisconnected, 1u);
    actor.SetHealth(1);
    wait(1);
    EXPECT_EQ(info.GetIdleTime(), 0);
    gCharacterHooks.mDisconnectIdlePlayer = nullptr;
}

TEST_F(Characters, TanksHideWhoIsInThem)
{
    constexpr EntityId kOpenTank = 501, kClosedTank = 502;
    gCharacterHooks.mFindTankHatch = [](EntityId vehicle, bool &outIsOpen)
    {
        outIsOpen = vehicle == kOpenTank;
        return vehicle == kOpenTank || vehicle == kClosedTank;
    };
    const struct
    {
        EntityId mVehicle;
        NameHash mType;
        f32 mDown;
        f32 mHealth;
    } cases[] = {{kNoEntity, kBullet, -1, 90},
                 {503, kBullet, -1, 90}, // no tank
                 {kOpenTank, kBullet, -1, 90},
                 {kOpenTank, kBlastDamage, 1, 90},
                 {kOpenTank, kBlastDamage, -1, 100}, // from below: the hull is in its way
                 {kClosedTank, kBullet, 1, 100}};
    for (const auto &step : cases)
    {
        Actor &actor = AddCharacter();
        actor.mVehicle = step.mVehicle;
        DamageEvent event = MakeDamageEvent(step.mType, actor.GetId(), 10);
        event.mDirection = {0, step.mDown, 0};
        SendDamageEvent(event);
        EXPECT_EQ(actor.GetHealth(), step.mHealth) << &step - cases;
    }
    gCharacterHooks.mFindTankHatch = nullptr;
}

TEST_F(Characters, SeatsAreFoundByTheirNumber)
{
    const NameHash kTruck = HashName("Truck"), kSeats = HashName("Seats"), kBench = HashName("Bench");
    const BlueprintAttributeData truck[] = {BlueprintAttributeData::Hash(0x8C67E927, kSeats)};
    const BlueprintAttributeData seats[] = {BlueprintAttributeData::Hash(0x992C9C1B + 1, kBench)};
    LoadBlueprints(kPhysicalObjectCategory, {{kTruck, 0, truck}});
    LoadBlueprints(0x14638F2C, {{kSeats, 0, seats}, {kBench, 0, {}}});
    PhysicsObject &vehicle = AddCrate({});
    EXPECT_EQ(FindVehicleSubRecord(vehicle, 1), nullptr);
    vehicle.mBlueprintName = kTruck;
    vehicle.mBlueprintCategory = kPhysicalObjectCategory;
    EXPECT_EQ(FindVehicleSubRecord(vehicle, 0), nullptr);
    ASSERT_NE(FindVehicleSubRecord(vehicle, 1), nullptr);
    EXPECT_EQ(FindVehicleSubRecord(vehicle, 1)->mName, kBench);
}

TEST_F(Characters, BlastsThatDontHurtSomebodyCanChangeHim)
{
    const NameHash kSmoke = HashName("Smoke"), kSleeper = HashName("Sleeper");
    const BlueprintAttributeData smoke[] = {BlueprintAttributeData::Bool(DamageTypeAttribute::kHurtsOthers, false)};
    const BlueprintAttributeData sleeper[] = {BlueprintAttributeData::Hash(0xFBA58E20, kDrudge),
                                              BlueprintAttributeData::Hash(0xFBA58E24, HashName("Wakes"))};
    LoadBlueprints(kDamageTypeCategory, {{kSmoke, 0, smoke}});
    const BlueprintAttributeData drudge[] = {BlueprintAttributeData::Integer(ActorAttribute::kClassId, kActorClass)};
    LoadBlueprints(kActorCategory, {{kSleeper, 0, sleeper}, {kDrudge, 0, drudge}});
    Actor &actor = AddCharacter(kNoEntity, {2, 0, 0});
    const EntityId id = actor.GetId();
    actor.mBlueprintName = kSleeper;
    actor.mSquad = 77;
    const EventLinkRef link{EventDestroyed, 3};
    ASSERT_TRUE(actor.SetEventLinks({&link, 1}));
    const ExplosionRecord blast = {.mDamageType = kSmoke, .mDamage = 10, .mInnerRadius = 5, .mOuterRadius = 5};
    ApplyExplosion(blast);
    Play(0.05f);
    EXPECT_EQ(FindActor(id), nullptr);
    ASSERT_EQ(GetActors().GetCount(), 1u);
    const Actor &next = **GetActors().begin();
    EXPECT_EQ(std::tuple(next.mBlueprintName, next.mSquad), std::tuple(kDrudge, EntityId(77)));
    EXPECT_NEAR(next.GetPosition().x, 2, 0.01f);
    ASSERT_EQ(next.GetEventLinks().mCount, 1u) << "the level hears of him as of the other one";
    EXPECT_EQ(next.GetEventLinks()[0].mLinkSet, 3);
    ApplyExplosion(blast);
    Play(0.05f);
    EXPECT_EQ(FindActor(next.GetId()), &next) << "this one doesn't change";
}

TEST_F(Characters, LocatorsAreFoundWithoutAModelInTheWorld)
{
    LoadBoxModel("Post");
    GamePhysicalObject &post = *new GamePhysicalObject(kNoEntity);
    post.SetModelPartWord(HashName("Post"), 0);
    post.SetTransform({5, 0, 0}, MatrixFromDirection({1, 0, 0}), false);
    Vector3 place;
    EXPECT_TRUE(GetEntityLocatorTransform(post.GetId(), HashName("Hook"), &place, nullptr));
    EXPECT_LT(Length3(place - Vector3{5, -1, 0}), 1e-4f);
    EXPECT_FALSE(GetEntityLocatorTransform(post.GetId(), HashName("Eye"), &place, nullptr));
    EXPECT_FALSE(GetEntityLocatorTransform(post.GetId(), 0, &place, nullptr));
}

TEST_F(Characters, BeamsShowWhoHoldsAPlace)
{
    {
        TeamBeams beams;
        beams.Update({}, 1);
        EXPECT_FALSE(beams.GetRecord(0)) << "only in matches for places";
        gGameSettings.mMode = GameMode::Domination;
        CreateLocalPlayer();
        AddCharacter(GetLocalPlayerEntityId());
        FindPlayerRecord(GetLocalPlayerEntityId())->mTeamSlot = 0;
        static constexpr struct
        {
            i32 mTeam;
            Vector3 mColour;
        } kCases[] = {{kNoTeam, {1, 1, 1}}, {0, {0, 0, 1}}, {1, {1, 0, 0}}};
        for (const auto &[team, colour] : kCases)
        {
            beams.Update({5, 0, 7}, team);
            for (u32 beam = 0; beam < TeamBeams::kBeams; ++beam)
            {
                const LightShaftRecord *record = beams.GetRecord(beam);
                ASSERT_TRUE(record);
                EXPECT_EQ(record->mNearColour, (Vector4{colour.x, colour.y, colour.z, 1})) << team;
                EXPECT_LT(record->mWorldBounds.y.mMin, -90) << "it stands upright";
                EXPECT_NEAR(record->mWorldBounds.x.mMax, 8, 0.01f);
            }
        }
    }
    DestroyLocalPlayer();
    FreeLightShafts();
}
}
