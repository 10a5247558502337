// The roles in a squad, and what its members tell each other.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/squads/infantry_squad.h"
#include "core/time/frame_timer.h"
#include "game/objects/turret.h"
#include "tests/entity/record_checks.h"
#include "tests/game/character_fixture.h"

namespace Kovra
{
namespace
{
constexpr NameHash kTheDead = 0xABAAAD87, kTheLiving = HashName("Living");

class SquadTest : public CharacterTest
{
protected:
    void SetUp() override
    {
        CharacterTest::SetUp();
        StartCharacterMinds();
        gFrameTimer.mScaledTime = 100;
        mSquad = new InfantrySquad(kNoEntity);
        mSquad->SetTeam(kTheDead);
    }

    /// Adds members in a row, the first one nearest to the origin.
    void AddMembers(u32 count)
    {
        for (u32 i = 0; i < count; ++i)
        {
            Actor &member = AddCharacter(kNoEntity, {0, 0, 20 + 5 * f32(i)});
            member.SetTeam(kTheDead);
            member.CreateAiController();
            ASSERT_TRUE(GetCharacterBrain(member));
            mSquad->AddMember(member.GetId());
            mMembers.push_back(&member);
        }
    }

    Actor &AddEnemy(const Vector3 &place)
    {
        Actor &enemy = AddCharacter(kNoEntity, place);
        enemy.SetTeam(kTheLiving);
        return enemy;
    }

    void See(u32 member, const Actor &enemy, f32 age = 0)
    {
        PerceptionRecord record;
        record.mEntity = enemy.GetId();
        record.mOrigin = PerceptionOrigin::Seen;
        record.mKind = SeenKind::kAlive;
        record.mAge = age;
        record.mPerceivedPosition = record.mSourcePosition = enemy.GetPosition();
        mSquad->ShareSquadSighting(record, mMembers[member]->GetId());
    }

    /// As level logic asks for it.
    void LeaveAlone(u32 member, const Actor &enemy)
    {
        EntityMessage *message =
            CreateEntityMessage(MessageId::SetTargetFilter, TargetFilterPayload{1, 1, 0, enemy.GetId()});
        EXPECT_TRUE(message && GetCharacterMind(*mMembers[member])->HandleMessage(*message));
        ReleaseEntityMessage(message);
    }

    void Step(f32 seconds = 0.1f)
    {
        ++gFrameTimer.mFrameCounter;
        gFrameTimer.mScaledFrameTime = seconds;
        gFrameTimer.mScaledTime += seconds;
        mSquad->Update();
    }

    /// Returns the roles of all members, as their minds have them.
    std::string GetRoles() const
    {
        std::string roles;
        for (Actor *member : mMembers)
        {
            roles += char('0' + GetCharacterMind(*member)->mMemory.mDefaultMode.mValue);
        }
        return roles;
    }

    InfantrySquad *mSquad = nullptr;
    std::vector<Actor *> mMembers;
};
}

TEST_F(SquadTest, SharesOutRolesByDistance)
{
    AddMembers(5);
    See(0, AddEnemy({}));
    Step();
    EXPECT_EQ(GetRoles(), "11111");
    mSquad->SetRoleLimits(2, 0);
    Step(3);
    EXPECT_EQ(GetRoles(), "00111");
    mSquad->SetRoleLimits(0, 2);
    Step(3);
    EXPECT_EQ(GetRoles(), "11144");
    // A member who has come near stays behind the others from then on.
    mMembers[4]->SetTransform({0, 0, 10}, {}, false);
    Step(3);
    EXPECT_EQ(GetRoles(), "11441");
    mSquad->SetRoleLimits(~0u, 0);
    Step(3);
    EXPECT_EQ(GetRoles(), "00000");
}

TEST_F(SquadTest, TellsOthersWhomOneHasSeen)
{
    AddMembers(3);
    Actor &enemy = AddEnemy({0, 0, 1});
    See(0, enemy);
    Step();
    const PerceptionRecord *told = GetCharacterBrain(*mMembers[2])->FindAnyRecord(enemy.GetId());
    ASSERT_TRUE(told);
    EXPECT_EQ(told->mState, PerceptionState::Remembered);
    EXPECT_FALSE(GetCharacterBrain(*mMembers[0])->FindAnyRecord(enemy.GetId())) << "he knows better himself";
    EXPECT_EQ(GetCharacterMind(*mMembers[2])->mMemory.mFallbackTarget, enemy.GetId());

    // Older news change nothing, newer ones do.
    enemy.SetTransform({0, 0, 5}, {}, false);
    See(1, enemy, 10);
    EXPECT_EQ(mSquad->FindSquadTarget(enemy.GetId())->mReporter, mMembers[0]->GetId());
    Step(1);
    GetCharacterBrain(*mMembers[2])->FindAnyRecord(enemy.GetId())->mAge = 1;
    See(1, enemy);
    Step();
    EXPECT_EQ(GetCharacterBrain(*mMembers[2])->FindAnyRecord(enemy.GetId())->mPerceivedPosition.z, 5);

    enemy.SetHealth(0);
    Step();
    EXPECT_FALSE(mSquad->FindSquadTarget(enemy.GetId()));
    EXPECT_EQ(GetCharacterMind(*mMembers[2])->mMemory.mFallbackTarget, kNoEntity);
}

/// Members hear of him each frame, as long as the squad remembers him.
TEST_F(SquadTest, RemembersNoShotsOfWhomItLeavesAlone)
{
    AddMembers(2);
    const Actor &enemy = AddEnemy({});
    LeaveAlone(1, enemy);
    PerceptionRecord shot;
    shot.mEntity = enemy.GetId();
    shot.mOrigin = PerceptionOrigin::Heard;
    shot.mKind = StimulusKind::kShot;
    mSquad->ShareSquadSighting(shot, mMembers[0]->GetId());
    for (u32 frame = 0; frame < 10; ++frame)
    {
        Step();
    }
    EXPECT_TRUE(GetCharacterBrain(*mMembers[1])->GetStimulusSensor().GetRecords().IsEmpty());
}

/// He was their target, and nobody else is near.
TEST_F(SquadTest, LetsGoOfWhomItLeavesAlone)
{
    AddMembers(1);
    const CharacterAiController &mind = *GetCharacterMind(*mMembers[0]);
    const Actor &near = AddEnemy({0, 0, 10}), &far = AddEnemy({0, 0, 50});
    See(0, near);
    See(0, far);
    Step(3);
    ASSERT_EQ(mind.mMemory.mFallbackTarget, near.GetId());
    LeaveAlone(0, near);
    Step(3);
    EXPECT_EQ(mind.mMemory.mFallbackTarget, far.GetId());
}

TEST_F(SquadTest, ForgetsWhomLevelLogicRemoves)
{
    AddMembers(2);
    const Actor &enemy = AddEnemy({});
    See(0, enemy);
    Step();
    EXPECT_TRUE(GetCharacterBrain(*mMembers[1])->FindAnyRecord(enemy.GetId()));
    EntityMessage *message =
        CreateEntityMessage(MessageId::RemoveTarget, RemoveTargetPayload{.mTarget = enemy.GetId()});
    EXPECT_TRUE(message && mSquad->HandleMessage(*message));
    ReleaseEntityMessage(message);
    Step();
    EXPECT_FALSE(GetCharacterBrain(*mMembers[1])->FindAnyRecord(enemy.GetId()));
}

/// Questions go to the character first, then to its mind, then to its squad.
TEST_F(SquadTest, TreesAskCharacters)
{
    constexpr NameHash kAims = 0x17A2FCFC, kPosture = 0xF59BE7A6, kIsPlayer = 0x811D042A, kSquad = 0xBD989904;
    constexpr NameHash kIsEngaged = 0x3F5C3A03, kHasCompany = 0x70834430, kRecordState = 0x44B2F565;
    AddMembers(2);
    Actor &member = *mMembers[0];
    member.mSquad = mSquad->GetId();
    const auto ask = [&](NameHash key, const TypedValue *query = nullptr)
    {
        TypedValue value;
        EXPECT_TRUE(member.GetProperty(key, value, query)) << std::hex << key;
        return value;
    };
    EXPECT_TRUE(member.SetProperty(kAims, MakeBoolValue(true)));
    EXPECT_TRUE(member.mFlags.mAimsThroughSight);
    EXPECT_TRUE(ask(kAims).Equals(MakeBoolValue(true)));
    EXPECT_FALSE(member.SetProperty(kAims, MakeIntValue(0)));
    EXPECT_TRUE(ask(kIsPlayer).Equals(MakeBoolValue(false)));
    EXPECT_TRUE(ask(kSquad).Equals(MakeEntityRefValue(mSquad->GetId(), InfantrySquad::kClass)));
    EXPECT_TRUE(mSquad->SetProperty(kHasCompany, MakeBoolValue(true)));
    EXPECT_TRUE(ask(kHasCompany).Equals(MakeBoolValue(true)));
    EXPECT_TRUE(member.SetProperty(kIsEngaged, MakeBoolValue(true)));
    EXPECT_TRUE(GetCharacterMind(member)->mMemory.mIsEngaged);

    const auto posture = [](Posture value) {
        return MakeValue(&TypedValue::AssignEnumValue, EnumValue{u32(value), 0x3E341F83});
    };
    EXPECT_TRUE(member.SetProperty(kPosture, posture(Posture::Crouch)));
    EXPECT_EQ(member.GetPosture(), Posture::Crouch);
    EXPECT_TRUE(member.SetProperty(kPosture, posture(Posture::Down)));
    EXPECT_TRUE(member.SetProperty(kPosture, posture(Posture::Stand)));
    EXPECT_TRUE(ask(kPosture).Equals(posture(Posture::Down))) << "who is down stays there";

    const Actor &enemy = AddEnemy({0, 0, 5});
    See(1, enemy);
    Step();
    EnumValue state;
    const TypedValue whom = MakeIntValue(i32(enemy.GetId()));
    ASSERT_TRUE(ask(kRecordState, &whom).GetEnumValue(state));
    EXPECT_NE(state.mValue, 0u);
}

/// Level logic can make a whole squad attack a target, or leave it alone.
TEST_F(SquadTest, IsATargetAsAWhole)
{
    AddMembers(2);
    Actor &enemy = AddEnemy({}), &friendly = AddEnemy({3, 0, 0});
    enemy.CreateAiController();
    CharacterAiController &mind = *GetCharacterMind(enemy);
    const CharacterPerceptionBrain &brain = *mind.GetBrain();
    enum Mode : u32
    {
        Prefer = 0,
        Exclude = 1,
        None = 2,
    };
    for (const Mode mode : {Prefer, Exclude, None})
    {
        mind.mMemory.mScriptedTarget.mEntity = friendly.GetId();
        constexpr u32 kOne = 1;
        EntityMessage *message =
            CreateEntityMessage(MessageId::SetTargetFilter, TargetFilterPayload{mode, kOne, 0, mSquad->GetId()});
        EXPECT_TRUE(message && mind.HandleMessage(*message));
        ReleaseEntityMessage(message);
        for (const Actor *member : mMembers)
        {
            EXPECT_EQ(brain.PrefersEntity(member->GetId()), mode == Prefer);
            EXPECT_EQ(brain.ExcludesEntity(member->GetId()), mode == Exclude);
        }
        EXPECT_FALSE(brain.PrefersEntity(friendly.GetId()) || brain.ExcludesEntity(friendly.GetId())) << mode;
        EXPECT_EQ(mind.mMemory.mScriptedTarget.mEntity, mode == None ? friendly.GetId() : kNoEntity) << mode;
    }
}

/// Only the nearest member goes.
TEST_F(SquadTest, SendsHelpToWhoIsDown)
{
    AddMembers(4);
    Actor &wounded = *mMembers[0];
    wounded.SetActorConditionState(Posture::Down);
    Step();
    EXPECT_EQ(mMembers[1]->mPartner, wounded.GetId());
    Step(3);
    EXPECT_EQ(mMembers[2]->mPartner, kNoEntity);
    mMembers[1]->SetHealth(0); // on his way
    Step();
    EXPECT_EQ(mMembers[2]->mPartner, wounded.GetId());
    wounded.SetHealth(0);
    Step();
    EXPECT_EQ(mMembers[2]->mPartner, kNoEntity) << "he is too late";
}

/// Three members deal with a player who is down. The others wait until one of the three is gone, for whatever reason.
TEST_F(SquadTest, LeavesWhoLiesToAFew)
{
    AddMembers(5);
    Actor &player = AddCharacter(kFirstPlayer);
    player.SetTeam(kTheLiving);
    player.SetActorConditionState(Posture::Down);
    const auto countAttackers = [&]
    {
        u32 count = 0;
        for (const SquadMember &member : mSquad->GetMembers())
        {
            count += member.mTarget == player.GetId();
        }
        return count;
    };
    See(0, player);
    Step();
    EXPECT_EQ(countAttackers(), 3u);
    for (u32 left = 5; left > 3; --left)
    {
        const auto attacker = std::find_if(
            mMembers.begin(),
            mMembers.end(),
            [&](const Actor *member) { return mSquad->FindSquadMember(member->GetId())->mTarget == player.GetId(); });
        DestroyEntityAndNotify(**attacker);
        FlushDestroyQueue();
        mMembers.erase(attacker);
        Step();
        EXPECT_EQ(mSquad->GetMembers().mCount, left - 1);
        EXPECT_EQ(countAttackers(), 3u);
    }
    mMembers.clear();
}

TEST_F(SquadTest, TwoAreTooFewToHelp)
{
    AddMembers(2);
    mMembers[0]->SetActorConditionState(Posture::Down);
    Step();
    EXPECT_EQ(mMembers[1]->mPartner, kNoEntity);
    AddMembers(1);
    mMembers[2]->SetTransform({0, 0, 35}, {}, false);
    Step(3);
    EXPECT_EQ(mMembers[2]->mPartner, kNoEntity) << "they have given him up";
    mMembers[0]->SetActorConditionState(Posture::Stand);
    Step();
    mMembers[0]->SetActorConditionState(Posture::Down);
    Step();
    EXPECT_EQ(mMembers[1]->mPartner, mMembers[0]->GetId());
}

TEST_F(SquadTest, ThrowsOneGrenadeAtATime)
{
    AddMembers(2);
    constexpr NameHash kMayThrow = 0x75510D04;
    const auto mayThrow = [&]
    {
        TypedValue value;
        bool may = false;
        return mMembers[1]->GetProperty(kMayThrow, value, nullptr) && value.GetBoolValue(may) && may;
    };
    mMembers[1]->mSquad = mSquad->GetId();
    EXPECT_TRUE(mayThrow());
    mSquad->RestFromThrowing();
    EXPECT_FALSE(mayThrow());
    Step(4.9f);
    EXPECT_FALSE(mSquad->MayThrow());
    Step(0.2f);
    EXPECT_TRUE(mayThrow());
}

TEST_F(SquadTest, MembersComeAndGo)
{
    AddMembers(2);
    auto *other = new InfantrySquad(kNoEntity);
    other->SetTeam(kTheDead);
    const EntityId member = mMembers[0]->GetId();
    const auto hasCompany = [this]
    {
        TypedValue value;
        bool answer = false;
        return mSquad->GetProperty(0x70834430, value, nullptr) && value.GetBoolValue(answer) && answer;
    };
    EXPECT_TRUE(hasCompany());
    const auto tell = [](Squad &squad, u8 joins, EntityId who)
    {
        EntityMessage *message =
            CreateEntityMessage(MessageId::JoinSquad, JoinSquadPayload{.mJoins = joins, .mMember = who});
        squad.HandleMessage(*message);
        ReleaseEntityMessage(message);
    };
    tell(*other, 1, member);
    EXPECT_FALSE(mSquad->FindSquadMember(member));
    EXPECT_FALSE(hasCompany());
    EXPECT_EQ(mMembers[0]->mSquad, other->GetId());
    tell(*other, 0, member);
    EXPECT_EQ(mMembers[0]->mSquad, kNoEntity);
    tell(*other, 1, AddEnemy({}).GetId());
    EXPECT_EQ(other->GetMembers().mCount, 0u) << "of another team";
    DestroyEntityAndNotify(*mMembers[1]);
    FlushDestroyQueue();
    Step();
    EXPECT_EQ(GetActorSquad(*mMembers[0]), nullptr);
    mMembers.clear();
}

TEST_F(SquadTest, SendsSomebodyToAGunAndBack)
{
    AddMembers(2);
    auto *gun = new Turret(kNoEntity);
    StartObject(*gun);
    const auto order = [this](MessageId id, u32 value)
    {
        EntityMessage *message = CreateEntityMessage(id, WordPayload{value});
        mSquad->HandleMessage(*message);
        ReleaseEntityMessage(message);
    };
    mSquad->SetTurretWeight(0); // nobody relieves him
    order(MessageId::ManTurret, gun->GetId());
    Step();
    Actor &gunner = *mMembers[0];
    ASSERT_EQ(GetCharacterMind(gunner)->mMemory.mTurret, gun->GetId());
    gunner.mTurret = gunner.FindClient()->mTurret = gun->GetId();
    order(MessageId::LeaveTurret, true);
    EXPECT_EQ(gunner.mTurret, kNoEntity);
    EXPECT_EQ(GetCharacterMind(gunner)->mMemory.mTurret, kNoEntity);
}

TEST_F(SquadTest, IsWrittenAsItWasRead)
{
    AddMembers(3);
    mSquad->SetRoleLimits(2, 1);
    See(0, AddEnemy({0, 0, 1}));
    mSquad->MakeTeamSquad();
    CheckRecord(*mSquad);
    EXPECT_EQ(FindFactionSquad(kTheDead), mSquad) << "the first one stays";
    EXPECT_EQ(FindFactionSquad(kTheLiving), nullptr);
}

TEST_F(SquadTest, TheNextOneWithTheNumberOfATeamsSquadIsNotTheTeams)
{
    mSquad->MakeTeamSquad();
    const EntityId id = mSquad->GetId();
    DestroyEntityAndNotify(*mSquad);
    FlushDestroyQueue();
    mSquad = new InfantrySquad(id);
    mSquad->SetTeam(kTheDead);
    EXPECT_EQ(FindFactionSquad(kTheDead), nullptr);
}
}
