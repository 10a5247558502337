#include "tests/game/object_fixture.h"

#include "ai/control/container_ai.h"
#include "ai/navigation/nav_store.h"
#include "ai/navigation/navigation.h"
#include "animation/animation_template.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "entity/classes/physics/physics_constraint.h"
#include "entity/classes/places/teleporter.h"
#include "entity/classes/volumes/proxy_volume.h"
#include "entity/core/entity_record.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/containers/container_messages.h"
#include "game/objects/containers/containers.h"
#include "game/objects/object_hooks.h"
#include "game/objects/thing_attributes.h"
#include "physics/collision/ray_cast.h"
#include "physics/joints.h"
#include "play/level_state.h"
#include "world/blast_definition.h"
#include "world/rules/delayed_responses.h"
#include "world/rules/rule_conditions.h"
#include "world/rules/rule_responses.h"
#include "world/world_objects.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
namespace
{
constexpr NameHash kWhole = HashName("whole"), kCracked = HashName("cracked"), kBroken = HashName("broken");
constexpr u32 kBox = 1, kHealth = 2, kModel = 3, kHalf = 4, kFirstLoose = 5, kSecondLoose = 6;
constexpr u32 kPieces = 2;

/// A box with 10 health. It cracks when its health reaches 0, and breaks into two pieces half a second later.
class Containers : public ObjectTest
{
protected:
    void SetUp() override
    {
        ObjectTest::SetUp();
        StartObjectTypes();
        InitWorldObjects();
        StartContainers();
        LoadBoxModel("box");
        LoadTemplates();
    }

    void TearDown() override
    {
        TearDownWorld();
        ResetWorldObjects();
        ObjectTest::TearDown();
        ShutdownWorldObjects();
    }

    static void AddState(CompoundTemplate &box, NameHash name, std::initializer_list<u32> members)
    {
        CompoundTemplate::State state;
        state.mName = name;
        for (const u32 member : members)
        {
            state.mMappings.GrowAndAppend({.mMember = member});
        }
        box.mStates.GrowAndAppend(std::move(state));
    }

    static void LoadTemplates()
    {
        ChunkFileWriter file;
        ValueTemplate health;
        health.mId = kHealth;
        health.mValue = health.mMost = 10;
        WriteObjectTemplate(health, file);
        for (const u32 id : {kModel, kHalf})
        {
            ModelTemplate model;
            model.mId = id;
            model.mModel = HashName("box");
            model.mFlags |= ModelTemplate::FreeBody |
                            (id == kModel ? ModelTemplate::BlocksWays : ModelTemplate::WaitsForPhysicsBlock);
            WriteObjectTemplate(model, file);
        }
        for (const u32 id : {kFirstLoose, kSecondLoose})
        {
            AliasTemplate loose;
            loose.mId = id;
            loose.mTarget = kHalf;
            loose.mOffset = {id == kFirstLoose ? 0.0f : 0.7f, 0, 0};
            loose.mFlags = AliasTemplate::FollowsMainMember;
            WriteObjectTemplate(loose, file);
        }
        CompoundTemplate box;
        box.mId = kBox;
        for (const u32 member : {kHealth, kModel, kFirstLoose, kSecondLoose})
        {
            box.mMembers.GrowAndAppend(member);
        }
        AddState(box, kWhole, {kHealth, kModel});
        AddState(box, kCracked, {kHealth, kModel});
        AddState(box, kBroken, {kHealth, kFirstLoose, kSecondLoose});
        box.mStates[0].mThresholds.GrowAndAppend({kCracked, 0});
        auto *rule = new PartRuleDefinition;
        rule->mCondition = new PartStateCondition(kCracked);
        auto *later = new GroupResponse;
        later->mDelay = 0.5f;
        later->Add(new PartPiecesResponse({1, {kBroken}}));
        later->Add(new PartEventResponse(7));
        rule->mResponse = later;
        box.mRules.GrowAndAppend(rule);
        WriteObjectTemplate(box, file);
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "templates"));
    }

    static ContainerEntity &AddBox(const Vector3 &position, u32 content = kBox)
    {
        auto *box = new ContainerEntity(kNoEntity);
        box->SetContent(content, {1, {kWhole}});
        box->SetPlace(position, {});
        Start(*box);
        return *box;
    }

    static void Start(ContainerEntity &box)
    {
        box.ReapplyState();
        box.ReplicateState(kNoEntity, true);
        if (ContainerClient *client = FindContainerClient(box.GetId()))
        {
            client->WakeBodies(0);
        }
    }

    static void PlayObjects(f32 seconds)
    {
        for (; seconds > 0; seconds -= kFrame)
        {
            UpdateWorldObjects();
            RunDueResponses();
            Play(kFrame);
            UpdateObjectPlaces();
        }
    }

    static std::vector<Vector3> GetParts(const ContainerEntity &box)
    {
        std::vector<Vector3> places;
        const ContainerClient *client = FindContainerClient(box.GetId());
        client->VisitBodies([&](const ModelObject &, const PhysicsComponent &body)
                            { places.push_back(body.GetPhysicsBodyPosition()); });
        return places;
    }

    static void Shoot(const ContainerEntity &box, f32 amount, f32 impulse = 0)
    {
        const Vector3 place = box.GetPlace();
        RayHit hit;
        CastRay({.mStart = place + Vector3{0, 0, -5}}, hit);
        ASSERT_EQ(hit.mEntity, box.GetId());
        DamageEvent event = MakeDamageEvent(HashName("Bullet"), box.GetId(), amount);
        event.mPosition = place;
        event.mDirection = {0, 0, 1};
        event.mImpulse = impulse;
        event.mPart = hit.mPart;
        SendDamageEvent(event);
    }

    static ContainerEntity *Load(const std::vector<u8> &record)
    {
        auto *box = new ContainerEntity(kNoEntity);
        MemoryStream stream(record.data(), u32(record.size()));
        SetReadingSavedState(true);
        box->Read(stream);
        SetReadingSavedState(false);
        EXPECT_FALSE(stream.HasFailed());
        EXPECT_EQ(stream.GetBytesLeft(), 0u);
        return box;
    }

    static std::vector<u8> Save(const BaseEntity &entity)
    {
        MemoryStream stream;
        entity.Write(stream);
        return {stream.GetData().begin(), stream.GetData().end()};
    }
};
}

TEST_F(Containers, FallsBreaksByItsRuleAndComesBackAsItLay)
{
    LoadNumberedLinks(1);
    ContainerEntity &box = AddBox({0, -2, 0});
    const EventLinkRef links[] = {{7, 0}};
    box.SetEventLinks(links);
    PlayObjects(2);
    ASSERT_EQ(GetParts(box).size(), 1u);
    EXPECT_NEAR(box.GetPlace().y, -0.3f, 0.03f);

    Shoot(box, 4);
    PlayObjects(1);
    EXPECT_EQ(GetParts(box).size(), 1u);
    Shoot(box, 7, 60);
    PlayObjects(0.3f);
    EXPECT_EQ(GetParts(box).size(), 1u);
    EXPECT_GT(box.GetPlace().z, 0.1f);
    EXPECT_EQ(TakeHeard(), "");
    PlayObjects(3);
    const std::vector<Vector3> pieces = GetParts(box);
    ASSERT_EQ(pieces.size(), kPieces);
    EXPECT_EQ(TakeHeard(), "0 ");

    // Another one from its record.
    const std::vector<u8> record = Save(box);
    DestroyEntityAndNotify(box);
    FlushDestroyQueue();
    ContainerEntity *copy = Load(record);
    const std::vector<u8> second = Save(*copy);
    EXPECT_EQ(Save(*Load(second)), second);
    Start(*copy);
    PlayObjects(1);
    const std::vector<Vector3> again = GetParts(*copy);
    ASSERT_EQ(again.size(), kPieces);
    for (u32 i = 0; i < kPieces; ++i)
    {
        EXPECT_LT(Length3(again[i] - pieces[i]), 0.05f) << i;
    }
}

TEST_F(Containers, BrokenJointsStayBrokenInTheRecord)
{
    constexpr u32 kPair = 20, kFirst = 21, kSecond = 22, kPlacedSecond = 23, kJoint = 24;
    ChunkFileWriter file;
    for (const u32 id : {kFirst, kSecond})
    {
        ModelTemplate model;
        model.mId = id;
        model.mModel = HashName("box");
        model.mFlags |= ModelTemplate::FreeBody;
        WriteObjectTemplate(model, file);
    }
    AliasTemplate second;
    second.mId = kPlacedSecond;
    second.mTarget = kSecond;
    second.mOffset = {0.8f, 0, 0};
    WriteObjectTemplate(second, file);
    TwoBodyConstraintTemplate joint;
    joint.mId = kJoint;
    joint.mBodies[0] = kFirst;
    joint.mBodies[1] = kSecond;
    joint.mSettings.mOptions = JointBreaks;
    WriteObjectTemplate(joint, file);
    CompoundTemplate pair;
    pair.mId = kPair;
    for (const u32 member : {kFirst, kPlacedSecond, kJoint})
    {
        pair.mMembers.GrowAndAppend(member);
    }
    WriteObjectTemplate(pair, file);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "pair"));

    auto *container = new ContainerEntity(kNoEntity);
    container->SetContent(kPair, {1, {kStateOn}});
    container->SetPlace({0, -0.3f, 0}, {});
    Start(*container);
    PlayObjects(0.5f);
    // Returns the distance between the two after the first one was thrown, by the container or by its copy.
    const auto throwFirst = [&](f32 speed)
    {
        bool isFirst = true;
        const auto push = [&](const ModelObject &, PhysicsComponent &body)
        {
            if (std::exchange(isFirst, false))
            {
                body.SetPhysicsComponentVelocities({-speed, -speed / 2, 0}, {});
                body.WakeComponentBody();
            }
        };
        FindContainerClient(container->GetId())->VisitBodies(push);
        PlayObjects(1.5f);
        const std::vector<Vector3> parts = GetParts(*container);
        return parts.size() == 2 ? Length3(parts[0] - parts[1]) : 0;
    };
    const auto loadCopy = [&]
    {
        const std::vector<u8> record = Save(*container);
        DestroyEntityAndNotify(*container);
        FlushDestroyQueue();
        container = Load(record);
        Start(*container);
        PlayObjects(0.5f);
    };
    EXPECT_NEAR(throwFirst(4), 0.8f, 0.4f);
    loadCopy();
    EXPECT_NEAR(throwFirst(4), 0.8f, 0.4f);
    EXPECT_GT(throwFirst(60), 2);
    loadCopy();
    EXPECT_GT(throwFirst(4), 2);
}

TEST_F(Containers, ClipsGoOnWhereTheyWereSavedAndPartsAroundThemHearTheirEnd)
{
    constexpr u32 kCupboard = 30, kDoor = 31, kMoving = 32;
    constexpr u16 kOpen = 8;
    auto *clip = new AnimationClip;
    clip->mName.AssignText("Opens");
    clip->mDuration = 1;
    const RotationKey keys[] = {{{}, 0}, {{}, 1}};
    const Vector3 way[] = {{}, {0, 0, 1}};
    ASSERT_TRUE(AddClipTrack(*clip, keys, {way, 1}));

    ChunkFileWriter file;
    ModelTemplate moving;
    moving.mId = kMoving;
    moving.mModel = HashName("box");
    moving.mClip = StoreAnimationClip(clip)->mNameHash;
    moving.mFlags |= ModelTemplate::SavesClipPosition;
    WriteObjectTemplate(moving, file);
    CompoundTemplate door;
    door.mId = kDoor;
    door.mMembers.GrowAndAppend(kMoving);
    WriteObjectTemplate(door, file);
    CompoundTemplate cupboard;
    cupboard.mId = kCupboard;
    cupboard.mMembers.GrowAndAppend(kDoor);
    cupboard.mTriggers.GrowAndAppend(kMoving);
    auto *rule = new PartRuleDefinition;
    rule->mCondition = new EventCondition(kMoving);
    rule->mResponse = new PartEventResponse(kOpen);
    cupboard.mRules.GrowAndAppend(rule);
    WriteObjectTemplate(cupboard, file);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "cupboard"));

    LoadNumberedLinks(1);
    const EventLinkRef links[] = {{kOpen, 0}};
    auto *container = new ContainerEntity(kNoEntity);
    container->SetContent(kCupboard, {1, {kStateOn}});
    container->SetEventLinks(links);
    Start(*container);
    const auto saveAndLoad = [&]
    {
        const std::vector<u8> record = Save(*container);
        DestroyEntityAndNotify(*container);
        FlushDestroyQueue();
        container = Load(record);
        container->SetEventLinks(links);
        Start(*container);
    };
    PlayObjects(0.6f);
    saveAndLoad();
    PlayObjects(0.25f);
    EXPECT_EQ(TakeHeard(), "");
    FindContainerClient(container->GetId())->GetContent()->FindByTemplateId(kMoving)->SetValue(1);
    saveAndLoad();
    PlayObjects(0.1f);
    EXPECT_EQ(TakeHeard(), "0 ") << "it had ended, but nobody had heard of it yet";
    saveAndLoad();
    PlayObjects(0.1f);
    EXPECT_EQ(TakeHeard(), "");
}

TEST_F(Containers, RoomsCloseTheWaysThroughThem)
{
    constexpr u32 kGap = 40, kRoom = 41;
    StartNavigation();
    ChunkFileWriter file;
    NavGraph graph;
    for (const f32 x : {-1.0f, 1.0f, 3.0f})
    {
        NavNode node;
        node.mPosition = {x, 0, 0};
        node.mRadius = 60;
        node.mLinkCount = x == 1 ? 2 : 1;
        graph.mNodes.GrowAndAppend(node);
        graph.mSight.GrowAndAppend({});
    }
    for (const u16 target : {1, 0, 2, 1})
    {
        graph.mLinks.GrowAndAppend({.mTarget = target, .mCost = 200});
    }
    ASSERT_TRUE(FinishNavGraph(graph));
    WriteNavigationGraph(file, graph);
    ShapeVolumeTemplate room;
    room.mId = kRoom;
    room.mFlags = ShapeVolumeTemplate::kBlocksWays;
    room.mShapes.AddShape(new VolumeBox({{-0.3f, 0.3f}, {-2, 0}, {-1, 1}}));
    WriteObjectTemplate(room, file);
    CompoundTemplate gap;
    gap.mId = kGap;
    gap.mMembers.GrowAndAppend(kRoom);
    WriteObjectTemplate(gap, file);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "gap"));

    const auto getBlocked = []
    {
        std::string blocked;
        for (u32 node = 0; node < GetNavNodeCount(); ++node)
        {
            for (const NavLink &link : GetNavNode(node)->GetLinks())
            {
                blocked += link.mTypes & NavLink::Blocked ? 'x' : '-';
            }
        }
        return blocked;
    };
    EXPECT_EQ(getBlocked(), "----");
    auto *container = new ContainerEntity(kNoEntity);
    container->SetContent(kGap, {1, {kStateOn}});
    Start(*container);
    PlayObjects(0.1f);
    EXPECT_EQ(getBlocked(), "xx--");
    DestroyEntityAndNotify(*container);
    FlushDestroyQueue();
    EXPECT_EQ(getBlocked(), "----");
    StopNavigation();
}

namespace
{
/// The data that the host sends about a container.
struct Creation
{
    ContainerCreationHeader mHeader;
    NameHash mWord = kWhole;
};
struct Move
{
    StateCodes mCodes = EncodeStateWords({1, {kWhole}}, kBox);
    MemberTransform mTransform;
};
}

static void JoinGame()
{
    GameSetup setup;
    setup.mClientHandler = [](const EntityMessage &) { return false; };
    setup.mIsNetworked = true;
    setup.mIsHost = false;
    ASSERT_TRUE(StartNetworkGame(setup));
}

static void Tell(ContainerClient &client, EntityMessage *message)
{
    message->mTimeStamp = gFrameTimer.mGameClock;
    client.HandleMessage(*message);
    ReleaseEntityMessage(message);
}

/// Entities whose cracks were shown.
static std::vector<EntityId> sShown;

static void ShowCracks(u32 templateId)
{
    struct ShowCrack final : ResponseDefinition
    {
        u32 GetTypeId() const override { return 0; }
        void TransferFields(RecordFields &) const override {}
        bool Applies(RuleSide side) const override { return side == RuleSide::Client; }
        void Run(const RuleContext &context, RuleObject &) const override { sShown.push_back(context.mEntity); }
    };
    sShown.clear();
    auto *rule = new PartRuleDefinition;
    rule->mCondition = new PartStateCondition(kCracked);
    rule->mResponse = new ShowCrack;
    static_cast<CompoundTemplate *>(FindTypedRecordById(templateId))->mRules.GrowAndAppend(rule);
}

TEST_F(Containers, WhatHasBrokenIsNotSeenToBreakAgainWhenItIsSwitchedOn)
{
    ShowCracks(kBox);
    ContainerEntity &box = AddBox({0, -0.3f, 0});
    PlayObjects(0.1f);
    EXPECT_TRUE(sShown.empty());
    Shoot(box, 11);
    PlayObjects(0.1f);
    EXPECT_EQ(sShown.size(), 1u);
    for (const MessageId id : {MessageId::Deactivate, MessageId::Activate})
    {
        Send(box.GetId(), id);
        PlayObjects(0.1f);
    }
    EXPECT_EQ(sShown.size(), 1u);
}

TEST_F(Containers, WhoJoinsSeesOnlyWhatBreaksFromThenOn)
{
    ShowCracks(kBox);
    JoinGame();
    gLevelProgress.mState = LevelState::WaitForLevel;
    auto *broken = new ContainerClient(4711), *whole = new ContainerClient(4712);
    const ContainerCreationHeader header{.mTemplate = kBox, .mWordCount = 1, .mPosition = {0, -2, 0}};
    Tell(*broken, CreateEntityMessage(MessageId::CreateClient, Creation{header, kCracked}));
    Tell(*whole, CreateEntityMessage(MessageId::CreateClient, Creation{header}));
    PlayObjects(0.1f);
    gLevelProgress.mState = LevelState::Play;
    PlayObjects(0.1f);
    EXPECT_TRUE(sShown.empty());
    const MemberValuePayload noHealth{.mPath = 1, .mValue = 0};
    Tell(*whole, CreateEntityMessage(MessageId::SetMemberValue, noHealth));
    PlayObjects(0.1f);
    EXPECT_EQ(sShown, std::vector<EntityId>{4712});
    gLevelProgress = {};
}

TEST_F(Containers, PartsGoEvenlyOnOtherMachines)
{
    JoinGame();
    auto *client = new ContainerClient(4711);
    Tell(*client,
         CreateEntityMessage(MessageId::CreateClient,
                             Creation{{.mTemplate = kBox, .mWordCount = 1, .mPosition = {0, -2, 0}}}));
    ASSERT_NE(client->FindFirstBody(), nullptr);
    f32 before = 0, farthest = 0;
    for (u32 frame = 0; frame < 90; ++frame)
    {
        if (frame % 6 == 0)
        {
            const f32 x = std::min(f32(frame), 60.0f) / 30;
            Tell(*client, CreateEntityMessage(MessageId::OneMemberMoved, Move{.mTransform = {{x, -2, 0}, {}, 2}}));
        }
        Play(kFrame);
        const f32 now = client->GetPosition().x;
        farthest = std::max(farthest, std::fabs(now - before));
        before = now;
    }
    EXPECT_NEAR(before, 2, 0.01f);
    EXPECT_LT(farthest, 0.05f); // of a third of that in each message
}

/// People walk on a heap for a whole siege.
TEST_F(Containers, OthersHearLessOfWhatNeverRests)
{
    GameSetup setup;
    setup.mHostHandler = setup.mClientHandler = [](const EntityMessage &) { return false; };
    setup.mIsNetworked = true;
    ASSERT_TRUE(StartNetworkGame(setup));
    static u32 sTold;
    gMessageHooks.mSendToAllClients = [](const EntityMessage &message)
    { sTold += message.mId == MessageId::OneMemberMoved || message.mId == MessageId::MembersMoved; };
    const ContainerEntity &box = AddBox({0, -0.3f, 0});
    f32 speed = 0;
    const auto countTold = [&](f32 seconds)
    {
        sTold = 0;
        for (f32 time = 0; time < seconds; time += 0.2f)
        {
            PhysicsComponent *body = FindContainerClient(box.GetId())->FindFirstBody();
            body->SetPhysicsComponentVelocities({speed, 0, 0}, {});
            body->WakeComponentBody();
            speed = -speed;
            PlayObjects(0.2f);
        }
        return sTold;
    };
    EXPECT_EQ(countTold(5), 4u) << "it only trembles";
    EXPECT_EQ(countTold(20), 2u);
    speed = 1;
    EXPECT_GT(countTold(2), 15u);
    countTold(20);
    EXPECT_LT(countTold(10), 15u);
    EXPECT_GT(countTold(10), 5u);
    gMessageHooks.mSendToAllClients = nullptr;
}

TEST_F(Containers, CarryWhatHangsOnTheirParts)
{
    ContainerEntity &box = AddBox({0, -0.3f, 0});
    auto *load = new PhysicsObject(kNoEntity);
    load->SetBodyKind(BodyKind::Free);
    load->SetModelPartWord(HashName("box"), 0);
    load->SetPosition({3, -0.3f, 0});
    StartObject(*load);
    const auto hangs = [&]
    {
        const Vector3 place = FindModelClientObject(load->GetId())->GetPosition();
        return Length3(place - FindContainerClient(box.GetId())->GetPosition() - Vector3{0, -1, 0}) < 0.1f;
    };
    Send(load->GetId(), MessageId::AttachToEntity, AttachPayload{box.GetId(), HashName("Hook")});
    PlayObjects(0.2f);
    EXPECT_TRUE(hangs());
    Shoot(box, 11); // into pieces, of which one has it now
    PlayObjects(1);
    ASSERT_EQ(GetParts(box).size(), kPieces);
    EXPECT_TRUE(hangs());
    DestroyEntityAndNotify(box);
    PlayObjects(2);
    EXPECT_EQ(load->GetAttachParent(), kNoEntity);
    EXPECT_NEAR(load->GetPosition().y, -0.3f, 0.03f); // it has fallen
}

namespace
{
/// Logs what it is told.
class FakeMind final : public ObjectAi
{
public:
    void Start() override { mIsRunning = true; }
    void Stop() override { mIsRunning = false; }
    bool IsRunning() const override { return mIsRunning; }
    void QueueMessageCopy(const EntityMessage &message) override { mHeard.push_back(message.mId); }
    void TransferFields(RecordFields &fields) const override { fields(mKnown); }

    std::vector<MessageId> mHeard;
    u32 mKnown = 7;
    bool mIsRunning = false;
};
}

TEST_F(Containers, CanBeDriven)
{
    gObjectHooks.mCreateContainerAi = [](ContainerEntity &) -> ObjectAi * { return new FakeMind; };
    ContainerEntity &box = AddBox({0, -0.3f, 0});
    box.CreateAiController();
    auto *mind = static_cast<FakeMind *>(box.GetAi());
    ASSERT_TRUE(mind && mind->mIsRunning);
    Send(box.GetId(), MessageId::FollowGuidanceSpline, WordPayload{1});
    EXPECT_EQ(mind->mHeard.back(), MessageId::FollowGuidanceSpline);
    mind->mKnown = 8;
    const ContainerEntity *copy = Load(Save(box));
    ASSERT_TRUE(copy && copy->GetAi());
    EXPECT_EQ(static_cast<const FakeMind *>(copy->GetAi())->mKnown, 8u);

    ContainerAiBody body(box);
    EXPECT_TRUE(body.IsEntityValid());
    EXPECT_EQ(body.GetState(), kNoHostBody);
    body.SetState(kHeldHost);
    EXPECT_TRUE(box.IsSwitchedOn());
    EXPECT_EQ(body.GetState(), kHeldHost);
    const ContainerClient *client = FindContainerClient(box.GetId());
    client->VisitBodies(
        [](const ModelObject &, PhysicsComponent &part) {
            part.SetPhysicsComponentVelocities({0, 9, 0}, {});
        });
    EXPECT_TRUE(body.MoveTo({2, -0.3f, 1}, false));
    client->VisitBodies([](const ModelObject &, const PhysicsComponent &part)
                        { EXPECT_EQ(part.GetPhysicsBodyVelocity().y, 0) << "it has stopped falling"; });
    EXPECT_LT(Length3(FindContainerClient(box.GetId())->GetPosition() - Vector3{2, -0.3f, 1}), 0.01f);
    body.SetVelocity({0, -3, 0});
    EXPECT_EQ(body.GetVelocity().y, -3);
    gObjectHooks.mCreateContainerAi = nullptr;
}

TEST_F(Containers, WhatSticksInABrokenPartGoesOverToAPiece)
{
    ContainerEntity &box = AddBox({0, -0.3f, 0});
    std::vector<PhysicsObject *> loads;
    for (u32 i = 0; i < 2; ++i)
    {
        auto *load = new PhysicsObject(kNoEntity);
        load->SetModelPartWord(HashName("box"), 0);
        StartObject(*load);
        AttachAtPartPayload request;
        request.mPoint.mParent = box.GetId();
        request.mPoint.mParameter = i == 0 ? ~0u : 99; // a bone that it doesn't have
        request.mPoint.mPosition = {0, -0.5f, 0};
        request.mPart = 2; // the whole model
        Send(load->GetId(), MessageId::AttachAtPointOfPart, request);
        loads.push_back(load);
    }
    const auto findCarriers = [&]
    {
        std::vector<const ModelInstance *> carriers;
        for (const PhysicsObject *load : loads)
        {
            carriers.push_back(FindModelClientObject(load->GetId())->GetModel()->GetParent());
        }
        return carriers;
    };
    PlayObjects(0.2f);
    WorldObject *whole = FindContainerClient(box.GetId())->GetContent()->FindByPath(AlignPath(2));
    ASSERT_TRUE(whole && whole->GetModel());
    EXPECT_EQ(findCarriers(), (std::vector<const ModelInstance *>{whole->GetModel(), whole->GetModel()}));
    EXPECT_NEAR(FindModelClientObject(loads[0]->GetId())->GetPosition().y, -0.8f, 0.05f);
    Shoot(box, 11);
    PlayObjects(1);
    const std::vector<const ModelInstance *> pieces = findCarriers();
    EXPECT_TRUE(pieces[0] && pieces[1]);
    EXPECT_NE(pieces[0], pieces[1]) << "the second takes the piece that is free";
}

TEST_F(Containers, DamagedRecordsAreRefused)
{
    ContainerEntity &box = AddBox({0, -0.3f, 0});
    Shoot(box, 20);
    PlayObjects(1);
    const std::vector<u8> record = Save(box);
    for (u32 size = 0; size < record.size(); ++size)
    {
        const std::vector<u8> cut(record.begin(), record.begin() + size);
        auto *copy = new ContainerEntity(kNoEntity);
        MemoryStream stream(cut.data(), size);
        copy->Read(stream);
        EXPECT_TRUE(stream.HasFailed()) << size;
        copy->MarkForDestroy();
        FlushDestroyQueue();
    }
}

TEST_F(Containers, BlastThrowsAndBreaksWhatIsNear)
{
    ContainerEntity &near = AddBox({0, -0.3f, 2});
    ContainerEntity &far = AddBox({0, -0.3f, 12});
    PlayObjects(0.2f);
    BlastDefinition blast;
    blast.mInnerDamage = 50;
    blast.mInnerDistance = 1;
    blast.mOuterDistance = 8;
    blast.mInnerImpulse = 150;
    for (ContainerEntity *box : {&near, &far})
    {
        box->ApplyRadiusDamage({0, -0.2f, 0}, blast);
    }
    PlayObjects(2);
    EXPECT_EQ(GetParts(near).size(), kPieces);
    EXPECT_GT(near.GetPlace().z, 2.3f);
    EXPECT_EQ(GetParts(far).size(), 1u);
    EXPECT_NEAR(far.GetPlace().z, 12, 0.05f);

    // A request without a source contains the direction.
    const BlueprintAttributeData push[] = {BlueprintAttributeData::Float(BlastAttribute::kOuterDistance, 8),
                                           BlueprintAttributeData::Float(BlastAttribute::kInnerImpulse, 150)};
    LoadBlueprints(kBlastCategory, {{HashName("Push"), 0, push}});
    Send(far.GetId(), MessageId::BlastRequest, BlastPayload{.mBlueprint = HashName("Push"), .mAngles = {kPi / 2}});
    PlayObjects(1);
    EXPECT_GT(far.GetPlace().x, 0.2f);
    EXPECT_NEAR(far.GetPlace().z, 12, 0.1f);
}

TEST_F(Containers, CanHurtThemselvesOrWhatTheyBlowAt)
{
    constexpr u32 kBoiler = 10, kLeak = 11, kJet = 12;
    const BlueprintAttributeData steam[] = {BlueprintAttributeData::Float(BlastAttribute::kInnerDamage, 4),
                                            BlueprintAttributeData::Float(BlastAttribute::kInnerDistance, 8),
                                            BlueprintAttributeData::Float(BlastAttribute::kOuterDistance, 9)};
    LoadBlueprints(kBlastCategory, {{HashName("Steam"), 0, steam}});
    MessagePulseTemplate leak;
    leak.mId = kLeak;
    leak.mFlags = MessagePulseTemplate::HitsOwner;
    VolumePulseTemplate jet;
    jet.mId = kJet;
    jet.mFlags = VolumePulseTemplate::PushesOthers;
    jet.mInterval = 0;
    leak.mBlueprintName = jet.mBlueprintName = HashName("Steam");
    CompoundTemplate boiler;
    boiler.mId = kBoiler;
    for (const u32 member : {kHealth, kModel, kLeak})
    {
        boiler.mMembers.GrowAndAppend(member);
    }
    AddState(boiler, kWhole, {kHealth, kModel, kLeak});
    ChunkFileWriter file;
    WriteObjectTemplate(leak, file);
    WriteObjectTemplate(jet, file);
    WriteObjectTemplate(boiler, file);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "templates"));

    const auto getHealth = [](const ContainerEntity &box)
    { return static_cast<const CompoundState *>(box.GetState())->GetValuePercent(); };
    const ContainerEntity &leaking = AddBox({0, -0.3f, 0}, kBoiler);
    const ContainerEntity &beside = AddBox({2, -0.3f, 0});
    PhysicsObject &crate = AddCrate({0, -0.5f, 2});
    PlayObjects(0.2f);
    EXPECT_NEAR(getHealth(leaking), 60, 1);
    EXPECT_EQ(getHealth(beside), 100);
    EXPECT_EQ(crate.GetHealth(), 10);
    AddBox({1, -0.3f, 1}, kJet);
    PlayObjects(0.2f);
    EXPECT_NEAR(getHealth(leaking), 20, 1);
    EXPECT_NEAR(getHealth(beside), 60, 1);
    EXPECT_NEAR(crate.GetHealth(), 6, 0.1f);
}

TEST_F(Containers, OnlyRulesRepairParts)
{
    ContainerEntity &box = AddBox({0, -0.3f, 0});
    const auto damageAndCount = [&](f32 amount)
    {
        box.DamagePart(0, amount);
        PlayObjects(1);
        return GetParts(box).size();
    };
    damageAndCount(9);
    damageAndCount(-100);
    EXPECT_EQ(damageAndCount(9), 1u) << "it had all its health again";
    Shoot(box, -5);
    EXPECT_EQ(damageAndCount(2), kPieces) << "it never had more";
}

TEST_F(Containers, JointHoldsAPartAndTakesItsNewBody)
{
    ContainerEntity &box = AddBox({0, -3, 0});
    auto *hook = new OneBodyConstraint(kNoEntity);
    hook->mObjects[0] = box.GetId();
    hook->mMembers[0] = FindContainerClient(box.GetId())->GetContent()->FindByTemplateId(kModel)->mPath;
    hook->AttachJointAtTransform({0, -3.3f, 0}, {});
    PlayObjects(2);
    EXPECT_NEAR(box.GetPlace().y, -3, 0.1f);
    // Whole again, with a new body.
    Shoot(box, 4);
    Send(box.GetId(), MessageId::RestoreHealth);
    PlayObjects(2);
    EXPECT_NEAR(box.GetPlace().y, -3, 0.1f);
    Shoot(box, 20);
    PlayObjects(3);
    EXPECT_NEAR(box.GetPlace().y, -0.3f, 0.1f);
}

TEST_F(Containers, FrozenOnesAreSeenUntilTheyAreSwitchedOff)
{
    ContainerEntity &box = AddBox({0, -0.3f, 0});
    const EntityId id = box.GetId();
    const auto isSeen = [id]
    {
        PlayObjects(kFrame);
        return FindContainerClient(id) != nullptr;
    };
    Send(id, MessageId::Freeze);
    EXPECT_TRUE(isSeen());
    Send(id, MessageId::Deactivate);
    EXPECT_FALSE(isSeen());
    Send(id, MessageId::Unfreeze);
    EXPECT_FALSE(isSeen());
    Send(id, MessageId::Activate);
    EXPECT_TRUE(isSeen());

    // If it is saved while frozen, it is restored, too.
    Send(id, MessageId::Freeze);
    const std::vector<u8> record = Save(box);
    ContainerEntity *copy = Load(record);
    copy->ReapplyState();
    EXPECT_NE(FindContainerClient(copy->GetId()), nullptr);
    Send(copy->GetId(), MessageId::Unfreeze);
    PlayObjects(kFrame);
    EXPECT_NE(FindContainerClient(copy->GetId()), nullptr);
}

TEST_F(Containers, StayOffOrFrozenWhenTheyAreRepaired)
{
    ContainerEntity &box = AddBox({0, -3, 0});
    const EntityId id = box.GetId();
    Shoot(box, 4);
    PlayObjects(0.1f);
    const auto changeAfter = [id](MessageId sleep, NameHash part)
    {
        Send(id, sleep);
        PlayObjects(kFrame);
        Send(id, MessageId::ReplaceFirstPart, WordPayload{part});
        Send(id, MessageId::RestoreHealth);
        PlayObjects(1);
    };
    changeAfter(MessageId::Freeze, kBroken);
    ASSERT_TRUE(FindContainerClient(id));
    EXPECT_LT(box.GetPlace().y, -2.8f);
    changeAfter(MessageId::Deactivate, kWhole);
    EXPECT_FALSE(FindContainerClient(id));
}

TEST_F(Containers, WhatFallsDueWhileTheySleepComesWhenTheyWake)
{
    for (const auto &[sleep, wake] :
         {std::pair(MessageId::Freeze, MessageId::Unfreeze), std::pair(MessageId::Deactivate, MessageId::Activate)})
    {
        ContainerEntity &box = AddBox({0, -0.3f, 0});
        Shoot(box, 11);
        PlayObjects(0.2f);
        EXPECT_TRUE(AreResponsesPending());
        Send(box.GetId(), sleep);
        PlayObjects(1);
        EXPECT_FALSE(AreResponsesPending()) << "no checkpoint waits for it";
        Send(box.GetId(), wake);
        PlayObjects(0.1f);
        EXPECT_EQ(GetParts(box).size(), kPieces);
        DestroyEntityAndNotify(box);
        FlushDestroyQueue();
    }
}

TEST_F(Containers, VolumesSwitchThemOffAndOnAgain)
{
    ContainerEntity &box = AddBox({0, -0.3f, 0});
    ProxyVolume volume(kNoEntity);
    volume.mVolume.AddShape(new VolumeBox({{-1, 1}, {-1, 1}, {-1, 1}}));
    for (const MessageId id : {MessageId::Deactivate, MessageId::Activate})
    {
        Send(volume.GetId(), id);
        EXPECT_EQ(box.IsActive(), id == MessageId::Activate);
        PlayObjects(kFrame);
    }
}

TEST_F(Containers, CanBeTeleported)
{
    const ContainerEntity &box = AddBox({0, -0.3f, 0});
    TeleportDestination there(kNoEntity);
    there.mPosition = {5, -0.3f, 0};
    Teleporter teleporter(kNoEntity);
    teleporter.mFlags = Teleporter::IsOn;
    teleporter.mDestinations[0] = there.GetId();
    Send(teleporter.GetId(), MessageId::TeleportEntity, WordPayload{box.GetId()});
    PlayObjects(0.2f);
    EXPECT_NEAR(FindContainerClient(box.GetId())->GetPosition().x, 5, 0.01f);
}
}
