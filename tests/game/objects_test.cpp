#include "tests/entity/record_checks.h"
#include "tests/game/object_fixture.h"

#include "animation/animation_template.h"
#include "core/maths/random.h"
#include "core/text/name_hash.h"
#include "game/cameras/fly_camera.h"
#include "game/moves/framework/move_manager.h"
#include "game/objects/anim_preview.h"
#include "game/objects/animation_entries.h"
#include "game/objects/blasts.h"
#include "game/objects/body_piece.h"
#include "game/objects/collision_names.h"
#include "game/objects/hit_reactor.h"
#include "game/objects/impacts.h"
#include "game/objects/object_effect.h"
#include "game/objects/object_states.h"
#include "physics/collision/ray_cast.h"
#include "physics/collision_events.h"
#include "play/game_settings.h"
#include "render/models/model_attachment.h"
#include "world/blast_definition.h"
#include "world/container_record.h"
#include "world/model_object.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace Kovra
{
namespace
{
constexpr EntityId kShooter = 5000;

class Objects : public ObjectTest
{
protected:
    static void Hit(EntityId target, f32 amount, f32 impulse = 0)
    {
        DamageEvent event = MakeDamageEvent(HashName("Bullet"), target, amount, kShooter);
        event.mPosition = {0, -0.5f, 0};
        event.mDirection = {0, 0, 1};
        event.mImpulse = impulse;
        Send(target, MessageId::Damage, event);
    }

    /// The root moves a metre forwards.
    static NameHash StoreRisingClip(const char *name, f32 duration)
    {
        auto *clip = new AnimationClip;
        clip->mName.AssignText(name);
        clip->mDuration = duration;
        const RotationKey keys[] = {{{}, 0}, {{}, 1}};
        const Vector3 way[] = {{}, {0, 0, 1}};
        EXPECT_TRUE(AddClipTrack(*clip, keys, {way, 1}) && SetClipRootTrack(*clip, keys, way));
        return StoreAnimationClip(clip)->mNameHash;
    }

    static std::vector<u8> Save(const BaseEntity &entity)
    {
        MemoryStream stream;
        entity.Write(stream);
        return {stream.GetData().begin(), stream.GetData().end()};
    }

    /// Reads the record over a new object and writes that again.
    static std::vector<u8> SaveCopy(const std::vector<u8> &record, bool &outFailed)
    {
        auto *copy = new PhysicsObject(kNoEntity);
        MemoryStream stream(record.data(), u32(record.size()));
        copy->Read(stream);
        outFailed = stream.HasFailed();
        std::vector<u8> written = Save(*copy);
        copy->MarkForDestroy();
        FlushDestroyQueue();
        return written;
    }
};
}

TEST_F(Objects, RestUntilSomethingHappensToThem)
{
    PhysicsObject &crate = AddCrate({0, -0.5f, 0});
    const EntityId id = crate.GetId();
    const auto rests = [&] { return crate.IsResting() && FindClientObject(id)->IsResting(); };
    Play(3);
    ASSERT_TRUE(rests());
    Hit(id, 1, 3);
    EXPECT_FALSE(rests());
    Play(4);
    ASSERT_TRUE(rests());
    EXPECT_GT(crate.GetPosition().z, 0.1f);
    crate.SetEntityEnabled(false);
    crate.SetEntityEnabled(true);
    EXPECT_FALSE(rests());
    Play(1);
    ASSERT_TRUE(rests());

    // The crate has to notice by itself that it falls out of the world.
    crate.GetPhysicsComponent()->SetPhysicsBodyPosition({60, 0, 0});
    crate.GetPhysicsComponent()->WakeComponentBody();
    Play(4);
    EXPECT_EQ(FindPhysicalObject(id), nullptr);
}

TEST_F(Objects, CrateFallsAndItsClientHalfFollowsSmoothly)
{
    const PhysicsObject &crate = AddCrate({0, -3, 0});
    const PhysicalObjectClient *client = FindPhysicalObjectClient(crate.GetId());
    ASSERT_NE(client, nullptr);
    // Frames alternate between one and two steps. The visible fall must be smooth all the same.
    f32 last = client->GetPosition().y;
    f32 lastStep = 0;
    for (u32 frame = 0; frame < 40; ++frame)
    {
        Play(kFrame);
        const f32 step = client->GetPosition().y - last;
        if (frame > 2)
        {
            EXPECT_NEAR(step - lastStep, 10 * kFrame * kFrame, 0.0015f) << frame;
        }
        last += step;
        lastStep = step;
    }
    Play(3);
    EXPECT_NEAR(crate.GetPosition().y, -0.5f, 0.02f);
    EXPECT_NEAR(client->GetPosition().y, -0.5f, 0.02f);
}

TEST_F(Objects, HitCostsHealthPushesAndTellsTheClientHalf)
{
    LoadNumberedLinks(3);
    PhysicsObject &crate = AddCrate({0, -0.5f, 0});
    const EventLinkRef links[] = {{EventFirstThreshold + 50, 0}, {EventFirstThreshold, 1}, {3, 2}};
    crate.SetEventLinks(links);
    const PhysicalObjectClient *client = FindPhysicalObjectClient(crate.GetId());

    Hit(crate.GetId(), 4, 20);
    EXPECT_FLOAT_EQ(crate.GetHealth(), 6);
    EXPECT_FLOAT_EQ(client->GetHealth(), 6);
    EXPECT_EQ(crate.GetLastAttacker(), kShooter);
    EXPECT_GT(crate.GetVelocity().z, 0.1f);
    Hit(crate.GetId(), 1);
    EXPECT_EQ(TakeHeard(), "0 ");
    Hit(crate.GetId(), 7);
    EXPECT_EQ(TakeHeard(), "2 1 "); // killed, and through its last threshold
    EXPECT_FALSE(crate.IsAlive());
    EXPECT_FALSE(client->IsAlive());
    Hit(crate.GetId(), 7);
    EXPECT_EQ(TakeHeard(), "");

    PhysicsObject &rock = AddCrate({3, -0.5f, 0});
    rock.SetDamageable(false);
    Hit(rock.GetId(), 7, 20);
    EXPECT_FLOAT_EQ(rock.GetHealth(), 10);
    EXPECT_GT(rock.GetVelocity().z, 0.1f);
}

TEST_F(Objects, RaysFindTheObjectOnceAndWhereItIs)
{
    PhysicsObject &crate = AddCrate({0, -0.5f, 5}, BodyKind::Fixed);
    const auto cast = [&](EntityId ignored = kNoEntity)
    {
        RayHit hit;
        CastRay({.mStart = {0, -0.5f, 0}, .mLength = 20, .mIgnoredEntity = ignored}, hit);
        return hit;
    };
    Play(kFrame);
    EXPECT_EQ(cast().mEntity, crate.GetId());
    EXPECT_NEAR(cast().mDistance, 4.5f, 0.001f);
    EXPECT_FALSE(cast(crate.GetId()).HitSomething());
    Send(crate.GetId(), MessageId::SetTransform, TransformPayload{{0, -0.5f, 9}, {}});
    Play(kFrame);
    EXPECT_NEAR(cast().mDistance, 8.5f, 0.001f);
    Send(crate.GetId(), MessageId::Hide);
    EXPECT_FALSE(cast().HitSomething());
    Send(crate.GetId(), MessageId::Unhide);
    EXPECT_TRUE(cast().HitSomething());

    const SwitchScope looks(gIsSightTest);
    EXPECT_FALSE(cast().HitSomething()) << "AIs see past loose things";
    crate.mBlocksView = true;
    EXPECT_TRUE(cast().HitSomething());
}

TEST_F(Objects, HaveTheirBodyBackHoweverOftenTheyWereHidden)
{
    PhysicsObject &crate = AddCrate({0, -0.5f, 0});
    const auto hasBody = [&] { return !crate.GetPhysicsComponent()->IsPhysicsBodyInactive(); };
    for (const u32 times : {1u, 2u})
    {
        for (u32 i = 0; i < times; ++i)
        {
            Send(crate.GetId(), MessageId::Hide);
        }
        EXPECT_FALSE(hasBody());
        Send(crate.GetId(), MessageId::Unhide);
        EXPECT_TRUE(hasBody()) << times;
    }
    Send(crate.GetId(), MessageId::CollisionsOff);
    Send(crate.GetId(), MessageId::Hide);
    Send(crate.GetId(), MessageId::Unhide);
    EXPECT_FALSE(hasBody()) << "it had none before";
}

TEST_F(Objects, FrozenObjectStaysAndIsStillSeen)
{
    PhysicsObject &crate = AddCrate({0, -3, 0});
    const EntityId id = crate.GetId();
    Play(0.1f);
    const ClientObject *client = FindClientObject(id);
    Send(id, MessageId::Freeze);
    const f32 height = crate.GetPosition().y;
    Play(0.5f);
    EXPECT_EQ(FindClientObject(id), client);
    EXPECT_EQ(crate.GetPosition().y, height);
    Send(id, MessageId::Unfreeze);
    Play(3);
    EXPECT_EQ(FindClientObject(id), client);
    EXPECT_NEAR(crate.GetPosition().y, -0.5f, 0.02f);

    // An object that was saved in this state is visible, too, and moves again when it is allowed to.
    PhysicsObject &saved = AddCrate({3, -3, 0});
    saved.SetEntityFrozen(true);
    const std::vector<u8> record = Save(saved);
    auto *restored = new PhysicsObject(kNoEntity);
    MemoryStream stream(record.data(), u32(record.size()));
    restored->Read(stream);
    restored->ReapplyState();
    Play(1);
    EXPECT_NE(FindClientObject(restored->GetId()), nullptr);
    EXPECT_NEAR(restored->GetPosition().y, -3, 0.01f);
    restored->SetEntityFrozen(false);
    Play(3);
    EXPECT_NEAR(restored->GetPosition().y, -0.5f, 0.02f);

    // If it is switched off while frozen, it disappears. Switched on again, it returns.
    Send(id, MessageId::Freeze);
    Send(id, MessageId::Deactivate);
    Play(kFrame);
    EXPECT_EQ(FindClientObject(id), nullptr);
    Send(id, MessageId::Unfreeze);
    Send(id, MessageId::Activate);
    Play(kFrame);
    EXPECT_NE(FindClientObject(id), nullptr);
}

TEST_F(Objects, WhatFallsOutOfTheWorldGoes)
{
    const EntityId id = AddCrate({60, -1, 0}).GetId(); // beside the floor
    Play(1);
    EXPECT_NE(FindEntity(id), nullptr);
    Play(2);
    EXPECT_EQ(FindEntity(id), nullptr);
    EXPECT_EQ(FindClientObject(id), nullptr);
}

TEST_F(Objects, RecordComesBackAndIsRefusedWhenCutShort)
{
    PhysicsObject &crate = AddCrate({1, -3, 2}, BodyKind::Free, 7);
    crate.SetTeam(HashName("Guards"));
    crate.SetOwnerId(77);
    crate.mProbePasses = {true, false, false};
    crate.GetPhysicsComponent()->SetPhysicsBodyInverseMass(1 / 30.0f);
    crate.GetPhysicsComponent()->SetPhysicsBodyShapeKind(BodyShapeKind::Sphere);
    crate.GetPhysicsComponent()->SetFriction(0.7f);
    Play(0.3f);
    const std::vector<u8> record = Save(crate);
    bool failed;
    EXPECT_EQ(SaveCopy(record, failed), record);
    EXPECT_FALSE(failed);
    for (size_t size = 0; size < record.size(); ++size)
    {
        // Exactly this size, so that the sanitizer sees reads beyond it.
        SaveCopy(std::vector<u8>(record.begin(), record.begin() + ptrdiff_t(size)), failed);
        EXPECT_TRUE(failed) << size;
    }
}

TEST_F(Objects, ClientHalfIsMadeFromItsDataAndFollowsTheState)
{
    PhysicsObject &crate = AddCrate({1, -3, 2}, BodyKind::Free, 7);
    crate.SetTeam(HashName("Guards"));
    crate.SetTypeKey(5);
    crate.SetOwnerId(77);
    crate.mProbePasses = {false, true, false};
    MemoryStream data;
    crate.WriteReplicatedState(data);
    const std::vector<u8> bytes(data.GetData().begin(), data.GetData().end());

    // On a machine without the entity.
    PhysicsObjectClient client(4711);
    MemoryStream whole(bytes.data(), u32(bytes.size()));
    client.ReadSpawnData(whole, 1);
    EXPECT_FALSE(whole.HasFailed());
    EXPECT_EQ(whole.GetBytesLeft(), 0u);
    EXPECT_EQ(client.GetTeam(), HashName("Guards"));
    EXPECT_EQ(client.GetTypeKey(), 5u);
    EXPECT_EQ(client.GetOwnerId(), 77u);
    EXPECT_EQ(client.GetHealth(), 7);
    EXPECT_TRUE(client.IsDamageable());
    EXPECT_TRUE(client.mProbePasses.m4000);
    EXPECT_NEAR(client.GetPosition().y, -3, 0.02f);
    for (size_t size = 0; size < bytes.size(); ++size)
    {
        const std::vector<u8> cut(bytes.begin(), bytes.begin() + ptrdiff_t(size));
        MemoryStream stream(cut.data(), u32(size));
        PhysicsObjectClient victim(4712);
        victim.ReadSpawnData(stream, 1);
        EXPECT_TRUE(stream.HasFailed()) << size;
    }

    // Positions arrive ten times a second. In between the object moves.
    f32 largestStep = 0;
    f32 last = client.GetPosition().z;
    const f32 start = last;
    for (u32 frame = 0; frame < 60; ++frame)
    {
        if (frame % 6 == 0)
        {
            client.SetClientTransform({1, -3, start + f32(frame) * 0.05f}, {}, gFrameTimer.mGameClock);
        }
        gFrameTimer.mGameClock += kFrame;
        ++gFrameTimer.mFrameCounter;
        largestStep = std::max(largestStep, client.GetPosition().z - last);
        last = client.GetPosition().z;
    }
    EXPECT_GT(last, start + 2);
    EXPECT_LT(largestStep, 0.08f);
}

/// After a break of the connection, a guest's lorry jumps to where it is. If it then raced on, its riders would fall.
TEST_F(Objects, MovesOnEvenlyAfterAJump)
{
    constexpr f32 kSpeed = 10, kLatency = 0.08f; // metres per second, seconds
    constexpr u32 kJump = 30;                    // a frame
    PhysicsObjectClient lorry(4711);
    const f32 start = gFrameTimer.mGameClock;
    f32 last = 0, largestStep = 0;
    for (u32 frame = 0; frame < 90; ++frame)
    {
        if (frame % 6 == 0)
        {
            const f32 sent = gFrameTimer.mGameClock - kLatency;
            lorry.SetClientTransform({0, -3, kSpeed * (sent - start) + (frame < kJump ? 0 : 40)}, {}, sent);
        }
        gFrameTimer.mGameClock += kFrame;
        ++gFrameTimer.mFrameCounter;
        const f32 step = lorry.GetPosition().z - last;
        largestStep = frame > kJump ? std::max(largestStep, step) : 0;
        last += step;
    }
    EXPECT_GT(last, 50);
    EXPECT_LT(largestStep, 1.5f * kSpeed * kFrame);
}

TEST_F(Objects, BurnsForAWhileAfterAHit)
{
    const BlueprintAttributeData fire[] = {BlueprintAttributeData::Float(0x8F50393E, 2),
                                           BlueprintAttributeData::Float(0xDF0394FA, 6),
                                           BlueprintAttributeData::Hash(0xA112D334, 77)};
    LoadBlueprints(kDamageTypeCategory, {{HashName("Fire"), 0, fire}});
    PhysicsObject &crate = AddCrate({0, -0.5f, 0});
    Send(crate.GetId(), MessageId::Damage, MakeDamageEvent(HashName("Fire"), crate.GetId(), 1, kShooter));
    EXPECT_EQ(crate.GetStatusEffect(), 77u);
    Play(1);
    EXPECT_NEAR(crate.GetHealth(), 6, 0.1f);
    Play(1.5f);
    EXPECT_NEAR(crate.GetHealth(), 3, 0.001f);
    EXPECT_EQ(crate.GetStatusEffect(), 0u);
}

TEST_F(Objects, ExplosionHurtsAndPushesLessFartherAway)
{
    const BlueprintAttributeData blast[] = {BlueprintAttributeData::Float(BlastAttribute::kInnerDamage, 8),
                                            BlueprintAttributeData::Float(BlastAttribute::kInnerDistance, 1),
                                            BlueprintAttributeData::Float(BlastAttribute::kOuterDistance, 5),
                                            BlueprintAttributeData::Float(BlastAttribute::kInnerImpulse, 40)};
    LoadBlueprints(kBlastCategory, {{HashName("Bomb"), 0, blast}});
    const EntityId bomb = AddCrate({0, -0.5f, 0}).GetId();
    PhysicsObject &crate = AddCrate({3, -0.5f, 0});
    const BlastPayload request{.mSource = bomb, .mBlueprint = HashName("Bomb")};
    Send(crate.GetId(), MessageId::BlastRequest, request);
    EXPECT_NEAR(crate.GetHealth(), 6, 0.01f); // half way between 1 and 5 metres
    EXPECT_GT(crate.GetVelocity().x, 1);
    EXPECT_NEAR(crate.GetVelocity().z, 0, 0.01f);

    Send(ToGameSystem, MessageId::Impact, ImpactPayload{bomb, HashName("Bomb")});
    EXPECT_NEAR(FindPhysicalObject(bomb)->GetHealth(), 2, 0.01f);
    EXPECT_LT(crate.GetHealth(), 5);
}

TEST_F(Objects, HangsOnAnotherModelUntilItIsLetGo)
{
    LoadBoxModel("Box");
    const auto addBox = [](const Vector3 &position)
    {
        auto *box = new PhysicsObject(kNoEntity);
        box->SetBodyKind(BodyKind::Free);
        box->SetModelPartWord(HashName("Box"), 0);
        box->SetPosition(position);
        StartObject(*box);
        return box;
    };
    PhysicsObject &carrier = *addBox({0, -0.3f, 0});
    PhysicsObject &load = *addBox({3, -0.3f, 0});
    ASSERT_TRUE(FindModelClientObject(load.GetId())->GetModel());
    Send(load.GetId(), MessageId::AttachToEntity, AttachPayload{carrier.GetId(), HashName("Hook")});
    carrier.SetVelocity({2, 0, 0});
    Play(1);
    EXPECT_LT(Length3(load.GetPosition() - carrier.GetPosition() - Vector3{0, -1, 0}), 0.1f);
    EXPECT_FALSE(FindModelClientObject(load.GetId())->IsDrawn()); // whoever carries it draws it
    RayHit hit;
    CastRay({.mStart = carrier.GetPosition() + Vector3{0, -1, -3}, .mLength = 9}, hit);
    EXPECT_NE(hit.mEntity, kNoEntity);

    Send(load.GetId(), MessageId::Detach);
    Play(2);
    EXPECT_GT(load.GetPosition().y, -1); // it has fallen off
    EXPECT_EQ(load.GetAttachParent(), kNoEntity);
    EXPECT_TRUE(FindModelClientObject(load.GetId())->IsDrawn());

    // The carrier is destroyed with something on it.
    Send(load.GetId(), MessageId::AttachToEntity, AttachPayload{carrier.GetId(), HashName("Hook")});
    ModelClientObject &seen = *FindModelClientObject(load.GetId());
    EXPECT_TRUE(seen.AttachToEntity(carrier.GetId(), {.mPosition = {0, -2, 0}}, gFrameTimer.mGameClock));
    Play(kFrame);
    EXPECT_NEAR(seen.GetPosition().y, carrier.GetPosition().y - 2, 0.1f) << "guests may hear of the point later";
    carrier.MarkForDestroy();
    Send(carrier.GetId(), MessageId::Destroy);
    Play(1);
    EXPECT_NE(FindEntity(load.GetId()), nullptr);
}

TEST_F(Objects, DisappearsWithAnEffect)
{
    LoadBoxModel("Box");
    const BlueprintAttributeData important[] = {BlueprintAttributeData::Integer(0xBA8879A4, 2)};
    LoadBlueprints(0xBE07CD4E, {{HashName("Burn"), 0, important}, {HashName("Fade"), 0, {}}});
    auto *box = new PhysicsObject(kNoEntity);
    box->SetModelPartWord(HashName("Box"), 0);
    StartObject(*box);
    PhysicalObjectClient &client = *FindPhysicalObjectClient(box->GetId());
    EXPECT_TRUE(client.IsDrawn());
    ASSERT_TRUE(client.SetObjectEffectBlueprint(HashName("Burn")));
    EXPECT_TRUE(client.IsDrawn()) << "it goes slowly";
    EXPECT_FALSE(client.SetObjectEffectBlueprint(HashName("Fade")));
    Play(4.8f);
    EXPECT_EQ(client.GetObjectEffect()->GetState(), ObjectEffect::State::FadingIn);
    Play(0.4f);
    EXPECT_EQ(client.GetObjectEffect()->GetState(), ObjectEffect::State::On);
    EXPECT_FALSE(client.IsDrawn());
    client.GetObjectEffect()->FadeEffectOut(8, true);
    Play(0.6f);
    EXPECT_EQ(client.GetObjectEffect()->GetState(), ObjectEffect::State::FadingOut);
    Play(0.1f);
    EXPECT_EQ(client.GetObjectEffect()->GetState(), ObjectEffect::State::Off);
    EXPECT_TRUE(client.IsDrawn());
}

TEST_F(Objects, EachFadeEatsThemAwayElsewhere)
{
    SeedRandom(1);
    LoadBoxModel("Box");
    LoadBlueprints(0xBE07CD4E, {{HashName("Fade"), 0, {}}});
    auto *box = new PhysicsObject(kNoEntity);
    box->SetModelPartWord(HashName("Box"), 0);
    StartObject(*box);
    PhysicalObjectClient &client = *FindPhysicalObjectClient(box->GetId());
    ASSERT_TRUE(client.SetObjectEffectBlueprint(HashName("Fade")));
    ObjectEffect &effect = *client.GetObjectEffect();
    const auto findHoles = [&]
    {
        SkinEffectParams params;
        EXPECT_TRUE(effect.FillParams(params));
        return params.mOffset;
    };
    const f32 before = findHoles().x;
    Play(1);
    EXPECT_NEAR(std::fabs(findHoles().x - before), 0.05f, 0.002f) << "they wander";

    u32 starts = 0;
    for (u32 fade = 0; fade < 60; ++fade)
    {
        effect.FinishEffectFade();
        effect.GetState() == ObjectEffect::State::On ? effect.FadeEffectOut(1, true) : effect.FadeEffectIn(1, true);
        starts |= 1u << effect.GetVariation();
    }
    EXPECT_EQ(starts, 0xFFu);
}

TEST_F(Objects, OfPiecesThatBreakOffTheLastAreMade)
{
    LoadBoxModel("Helmet");
    const auto breakOff = [](u32 place)
    {
        DeferredSpawn request{.mPosition = {f32(place), -1.5f, 0}};
        request.mValues[PieceModel] = HashName("Helmet");
        RequestSpawn(request);
    };
    breakOff(0);
    ForgetSpawnRequests();
    SpawnRequestedObjects();
    EXPECT_EQ(GetClientObjectCount(), 0u);
    for (u32 place = 0; place < 40; ++place)
    {
        breakOff(place);
    }
    SpawnRequestedObjects();
    EXPECT_EQ(GetClientObjectCount(), 32u);
    EXPECT_EQ(FindPhysicalObjectClient(503)->GetPosition().x, 8);
}

namespace
{
class Splinter : public SpawnedObject
{
public:
    using SpawnedObject::SpawnedObject;
    void Expire() override { mHasExpired = true; }

    bool mHasExpired = false;
};
}

TEST_F(Objects, OfTooManyPiecesThatWithTheShortestLifeGoes)
{
    std::vector<std::unique_ptr<Splinter>> splinters;
    for (u32 index = 0; index < 34; ++index)
    {
        splinters.push_back(std::make_unique<Splinter>(static_cast<f32>(10 + index * 7 % 34)));
    }
    splinters[0]->mIsPersistent = true;
    CapSpawnedObjects();
    CapSpawnedObjects();
    const auto hasExpired = [](const auto &splinter) { return splinter->mHasExpired; };
    EXPECT_EQ(std::ranges::count_if(splinters, hasExpired), 1);
    EXPECT_TRUE(splinters[5]->mHasExpired) << "it has the shortest life but for the persistent one";
}

TEST_F(Objects, PiecesThatBreakOffLieAboutForAWhile)
{
    LoadBoxModel("Helmet");
    for (u32 i = 0; i < 40; ++i)
    {
        DeferredSpawn request{.mPosition = {f32(i), -1.5f, 0}, .mVelocity = {0, 0, 2.5f}};
        request.mValues[PieceModel] = HashName("Helmet");
        request.mValues[PieceSurface] = HashName("metal");
        CreateBodyPiece(request);
    }
    EXPECT_EQ(GetClientObjectCount(), 32u);
    const PhysicalObjectClient *piece = FindPhysicalObjectClient(503);
    bool isHeard = false;
    for (u32 frame = 0; frame < 60; ++frame)
    {
        Play(1.0f / 60);
        isHeard |= std::ranges::any_of(GetCollisionEvents(),
                                       [](const CollisionEvent &event) {
                                           return event.mFirstEntity == 503 &&
                                                  GetCollisionEffectName(event.mFirstEntity) == HashName("metal");
                                       });
    }
    EXPECT_TRUE(isHeard) << "it falls like metal";
    Play(2);
    EXPECT_GT(piece->GetPosition().z, 0.3f);
    EXPECT_NEAR(piece->GetPosition().y, -0.4f, 0.14f) << "it lies on the floor, or still rocks on an edge";
    EXPECT_EQ(GetClientObjectCount(), 32u);
    Play(40, 0.05f); // some roll on for a while
    EXPECT_EQ(GetClientObjectCount(), 0u);
}

TEST_F(Objects, AHatInItsWayStopsNoVehicle)
{
    LoadBoxModel("Hat");
    DeferredSpawn request{.mPosition = {0, -0.4f, 3}};
    request.mValues[PieceModel] = HashName("Hat");
    CreateBodyPiece(request);
    PhysicsObject &vehicle = AddCrate({0, -0.55f, 0}, BodyKind::FrameMoved);
    PhysicsComponent &body = *vehicle.GetPhysicsComponent();
    body.SetPhysicsBodyPoseTracking(true);
    for (u32 frame = 0; frame < 180; ++frame)
    {
        body.SetFrameVelocity({0, body.GetFrameVelocity().y, 2});
        Play(kFrame);
    }
    EXPECT_GT(vehicle.GetPosition().z, 5);
}

TEST_F(Objects, PiecesThatBendLieAsTheirRagdollsDo)
{
    LoadBoxModel("Strap");
    const RagdollSkeletonBone bone;
    const RagdollPart part = {.mStart = {0, -0.3f, 0}, .mEnd = {0, 0.3f, 0}};
    RagdollDefinition definition;
    ASSERT_TRUE(MakeRagdollDefinition(definition, "Strap", {&bone, 1}, {&part, 1}));
    ChunkFileWriter file;
    WriteRagdollChunk(file, definition);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "ragdoll"));
    DeferredSpawn request{.mPosition = {0, -1.5f, 0},
                          .mOrientation = MatrixFromAxes({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}),
                          .mVelocity = {0, 0, 2.5f}};
    request.mValues[PieceModel] = HashName("Strap");
    CreateBodyPiece(request);
    const auto *piece = static_cast<BodyPieceClient *>(FindPhysicalObjectClient(503));
    ASSERT_TRUE(piece && piece->HasRagdoll());
    Play(5);
    EXPECT_GT(piece->GetPosition().z, 0.3f);
    EXPECT_NEAR(piece->GetPosition().y, 0, 0.12f) << "it lies";
    Play(14, 0.05f);
    EXPECT_EQ(GetClientObjectCount(), 0u);
    EXPECT_EQ(GetRagdollSlotCount(), 0u);
}

TEST_F(Objects, SetsAreShownOnAModelAsMessagesSay)
{
    LoadBoxModel("Box");
    LoadBoxModel("Hat");
    constexpr NameHash kSet = HashName("Wears a hat"), kSmall = HashName("Small");
    const BlueprintAttributeData hat[] = {BlueprintAttributeData::Hash("Model", HashName("Hat")),
                                          BlueprintAttributeData::Hash("Locator", HashName("Hook"))};
    const BlueprintAttributeData numbered[] = {BlueprintAttributeData::Integer(AnimationSetAttribute::kEntry, 7)};
    LoadBlueprints(kAnimationSetCategory, {{kSet, 0, hat}, {kSmall, 0, numbered}});
    auto *box = new PhysicsObject(kNoEntity);
    box->SetModelPartWord(HashName("Box"), 0);
    StartObject(*box);
    PhysicalObjectClient &client = *FindPhysicalObjectClient(box->GetId());
    const struct
    {
        MessageId mMessage;
        u32 mWord;
        bool mIsLoaded, mIsPlaying;
    } steps[] = {{MessageId::RestartAnimationSet, kSet, true, true},
                 {MessageId::StopAnimationEntry, kSet, true, false},
                 {MessageId::StartAnimationEntry, kSet, true, true},
                 {MessageId::FinishAnimationEntry, kSet, false, false},
                 {MessageId::StartAnimationEntry, kSet, false, false},
                 {MessageId::RestartAnimationSet, HashName("No such set"), false, false},
                 {MessageId::RestartAnimationSet, kSet, true, true},
                 {MessageId::RemoveAnimationEntry, kSet, false, false}};
    for (const auto &step : steps)
    {
        SCOPED_TRACE(&step - steps);
        Send(box->GetId(), step.mMessage, WordPayload{step.mWord});
        EXPECT_EQ(client.GetAnimationEntries()->IsLoaded(kSet), step.mIsLoaded);
        EXPECT_EQ(client.GetAnimationEntries()->IsPlaying(kSet), step.mIsPlaying);
    }
    Send(box->GetId(), MessageId::LoadAnimationSet, AnimationSetPayload{{}, kSmall});
    EXPECT_TRUE(client.GetAnimationEntries()->IsPlaying(7));
}

TEST_F(Objects, WhatHangsOnThemIsHiddenWithThem)
{
    struct Flame : ModelAttachment
    {
        void SetHidden(bool isHidden) override { mIsHidden = isHidden; }
        bool mIsHidden = false;
    };
    LoadBoxModel("Box");
    auto *box = new PhysicsObject(kNoEntity);
    box->SetModelPartWord(HashName("Box"), 0);
    StartObject(*box);
    Flame flame, late;
    ModelInstance &model = *FindModelClientObject(box->GetId())->GetModel();
    ASSERT_TRUE(flame.AttachToLocator(model, HashName("Hook"), false));
    for (const bool isHidden : {true, false})
    {
        Send(box->GetId(), isHidden ? MessageId::Hide : MessageId::Unhide);
        ASSERT_TRUE(late.GetParent() || late.AttachToLocator(model, HashName("Hook"), false));
        EXPECT_EQ(flame.mIsHidden, isHidden);
        EXPECT_EQ(late.mIsHidden, isHidden);
    }
    flame.Detach();
    late.Detach();
}

TEST_F(Objects, ClipsStopAndGoOnAsTheirStateSays)
{
    LoadBoxModel("Box");
    PhysicalObjectClient client(4711);
    ObjectStatePayload state{.mModel = HashName("Box"), .mAnimation = StoreRisingClip("rise", 10)};
    const auto play = [&](u32 flags)
    {
        state.mAnimationFlags = AnimationNode::Loop | flags;
        EntityMessage *message = CreateEntityMessage(MessageId::ClassState, state);
        client.HandleMessage(*message);
        ReleaseEntityMessage(message);
        AnimationTree &tree = client.GetModel()->GetAnimationTree();
        for (u32 i = 0; i < 4; ++i) // the one before goes
        {
            client.GetModel()->TickModelAnimation(0.1f, true);
        }
        EXPECT_EQ(tree.mPlayers.GetCount(), 1u);
        const AnimationClipPlayer &player = *(*tree.mPlayers.begin()).mValue;
        const f32 before = player.GetTime();
        client.GetModel()->TickModelAnimation(1, true);
        return player.GetTime() - before;
    };
    EXPECT_NEAR(play(0), 0.1f, 0.01f);
    EXPECT_NEAR(play(AnimationNode::Reversed), -0.1f, 0.01f);
    EXPECT_NEAR(play(0), 0.1f, 0.01f);
    ClearAnimationClips();
}

TEST_F(Objects, ClipsPlayFromWhereToWhereTheMessageSays)
{
    LoadBoxModel("Box");
    auto *box = new PhysicsObject(kNoEntity);
    box->SetModelAndAnimation(HashName("Box"), StoreRisingClip("rise", 10));
    StartObject(*box);
    ModelInstance &model = *FindModelClientObject(box->GetId())->GetModel();
    const AnimationTree &tree = model.GetAnimationTree();
    // Returns the clip's time afterwards. Clips that it covers are removed.
    const auto play = [&](f32 seconds)
    {
        for (; seconds > 0; seconds -= kFrame)
        {
            model.TickModelAnimation(kFrame, true);
        }
        EXPECT_EQ(tree.mPlayers.GetCount(), 1u);
        return (*tree.mPlayers.begin()).mValue->GetTime();
    };
    EXPECT_NEAR(play(2), 0.2f, 0.02f) << "the clip that it was made with";

    const NameHash swing = StoreRisingClip("swing", 1);
    const auto ask = [&](u32 flags, std::initializer_list<f32> range)
    {
        ObjectAnimationPayload request{.mAnimation = swing, .mFlags = flags, .mBlendTime = 0};
        if (range.size() == 2)
        {
            request.mWords[0] = request.mHasRate = 1;
            request.mWords[1] = __builtin_bit_cast(u32, *range.begin());
            request.mRate = *(range.begin() + 1);
        }
        Send(box->GetId(), MessageId::PlayObjectAnimation, request);
    };
    ask(0, {0.8f, 0.2f});
    EXPECT_NEAR(play(0.3f), 0.5f, 0.05f) << "backwards";
    EXPECT_NEAR(play(2), 0.2f, 0.01f);
    ask(0, {0.2f, 0.6f});
    EXPECT_NEAR(play(2), 0.6f, 0.01f);
    ask(0, {});
    EXPECT_NEAR(play(2), 1, 0.01f);
    ClearAnimationClips();
}

TEST_F(Objects, ThingsPlayTemplatesAndGoAlong)
{
    LoadBoxModel("Box");
    auto *rising = new AnimTemplate;
    rising->mId = 9;
    AnimTemplateEntry entry;
    entry.mFlags |= AnimTemplateEntry::NamesClip;
    entry.mClip = StoreRisingClip("rise", 1);
    rising->mEntries.GrowAndAppend(std::move(entry));
    ASSERT_TRUE(RegisterAnimTemplate(rising));
    auto *box = new PhysicsObject(kNoEntity);
    box->SetModelPartWord(HashName("Box"), 0);
    box->SetPosition({3, 0, 0});
    StartObject(*box);
    const auto play = [](f32 seconds)
    {
        for (; seconds > 0; seconds -= kFrame)
        {
            Play(kFrame);
            RunMoveManagerUpdates();
        }
    };
    TemplateMoveRequest request;
    request.mMove = MoveId::kAnimTemplate;
    request.mTemplate = 9;
    RequestMove(box->GetId(), request);
    play(0.5f);
    const ModelClientObject &client = *FindModelClientObject(box->GetId());
    ASSERT_TRUE(client.GetMoveManager() && client.GetMoveManager()->GetCurrentMove());
    EXPECT_NEAR(box->GetPosition().z, 0.5f, 0.06f) << "where its root goes";
    play(1);
    EXPECT_EQ(client.GetMoveManager()->GetCurrentMove(), nullptr);
    EXPECT_NEAR(box->GetPosition().z, 1, 0.01f);

    request.mAligns = 1;
    request.mPosition = {-4, 0, 0};
    request.mStartPhase = 0.9f;
    RequestMove(box->GetId(), request);
    play(0.15f);
    EXPECT_NE(client.GetMoveManager()->GetCurrentMove(), nullptr) << "it takes its time to get there";
    play(0.2f);
    EXPECT_LT(Length3(box->GetPosition() - request.mPosition), 0.01f);
    ClearAnimTemplates();
    ClearAnimationClips();
}

TEST_F(Objects, ThingsReactToHitsForAWhile)
{
    LoadBoxModel("Box");
    const NameHash kSwing = HashName("Swing");
    const BlueprintAttributeData swing[] = {
        BlueprintAttributeData::Hash(AnimationSetAttribute::kClip, StoreRisingClip("swing", 0.5f))};
    const BlueprintAttributeData lamp[] = {BlueprintAttributeData::Hash(HitReactor::kAttribute, kSwing)};
    LoadBlueprints(kAnimationSetCategory, {{kSwing, 0, swing}});
    LoadBlueprints(HashName("PhysicalObject"), {{HashName("Lamp"), 0, lamp}});
    auto *box = new PhysicsObject(kNoEntity);
    box->SetModelPartWord(HashName("Box"), 0);
    box->SetHealth(100, 100);
    box->SetDamageable(true);
    box->mBlueprintName = HashName("Lamp");
    StartObject(*box);
    ModelClientObject &client = *FindModelClientObject(box->GetId());
    for (const f32 pause : {0.3f, 0.3f, 0.6f})
    {
        SendDamageEvent(MakeDamageEvent(0, box->GetId(), 1));
        EXPECT_TRUE(client.GetAnimationEntries()->IsPlaying(kSwing));
        Play(pause);
        EXPECT_EQ(client.GetAnimationEntries()->IsPlaying(kSwing), pause < 0.5f);
    }
    ClearAnimationClips();
}

/// On a machine without the entities, their client halves are visible and have bodies to collide with.
TEST_F(Objects, ClientMachineHasABodyOfItsOwnThatFollows)
{
    LoadBoxModel("Box");
    PhysicsObject &box = AddCrate({0, -3, 0});
    box.SetModelPartWord(HashName("Box"), 0);
    MemoryStream data;
    box.WriteReplicatedState(data);
    TearDownWorld();
    GameSetup setup;
    setup.mClientHandler = [](const EntityMessage &) { return false; };
    setup.mIsNetworked = true;
    setup.mIsHost = false;
    ASSERT_TRUE(StartNetworkGame(setup));

    constexpr EntityId kBox = 4711;
    MemoryStream stream(data.GetData());
    auto *client = new PhysicsObjectClient(kBox);
    client->ReadSpawnData(stream, 0);
    ASSERT_NE(client->GetPhysicsComponent(), nullptr);
    for (u32 tick = 1; tick <= 10; ++tick)
    {
        client->SetClientTransform({f32(tick) * 0.2f, -3, 0}, {}, gFrameTimer.mGameClock);
        Play(0.1f);
    }
    Play(0.3f);
    EXPECT_NEAR(client->GetPosition().x, 2, 0.01f);
    EXPECT_NEAR(client->GetPhysicsComponent()->GetPhysicsBodyPosition().x, 2, 0.01f);
    RayHit hit;
    CastRay({.mStart = {2, -3, -5}, .mLength = 9}, hit);
    EXPECT_EQ(hit.mEntity, kBox);
}

TEST_F(Objects, PreviewsShowTheirClipsToWhoIsNear)
{
    LoadBoxModel("Box");
    AnimPreviewObject preview(kNoEntity);
    preview.mContent.mParts.GrowAndAppend(HashName("Box"));
    preview.mContent.mPosition = {5, -1, 0};
    for (const char *clip : {"walk", "run", "fall"})
    {
        preview.mContent.mClips.GrowAndAppend(DynamicString(clip));
    }
    CheckRecord(preview);
    MemoryStream record;
    preview.Write(record);
    MemoryStream stream(record.GetData());
    auto *client = new AnimPreviewClient(4711);
    client->Read(stream);
    EXPECT_TRUE(client->IsDrawn());
    EXPECT_FALSE(gControlPreviewObject({5, -1, 8.1f}, 8, PreviewControl::NextAnimation));
    EXPECT_STREQ(client->GetClip(), "walk");
    EXPECT_TRUE(gControlPreviewObject({5, -1, 7.9f}, 8, PreviewControl::PreviousAnimation));
    EXPECT_STREQ(client->GetClip(), "fall");
    EXPECT_TRUE(gControlPreviewObject({5, -1, 7.9f}, 8, PreviewControl::NextAnimation));
    EXPECT_STREQ(client->GetClip(), "walk");
}

TEST_F(Objects, ImpactsCrossTheNetworkAndLeaveMarks)
{
    static std::vector<DecalRequest> sMarks;
    sMarks.clear();
    gSpawnDecal = [](const DecalRequest &request) { sMarks.push_back(request); };
    const EntityId crate = AddCrate({0, -0.5f, 0}).GetId();
    EntityImpactRecord impact;
    impact.mPosition = {1, -2, 3};
    impact.mNormal = {0, 0, -1};
    impact.mEffect = 55;
    impact.mShooter = kShooter;
    impact.mTarget = crate;
    for (const bool isCampaign : {true, false})
    {
        gGameSettings.mIsCampaign = isCampaign;
        EntityMessage *message = CreateImpactMessage(impact);
        ASSERT_NE(message, nullptr);
        EXPECT_EQ(message->mPayloadSize < sizeof(impact), !isCampaign);
        message->mAddress = crate;
        PostEntityMessage(message);
    }
    ResetGameSettings();
    gSpawnDecal = nullptr;
    ASSERT_EQ(sMarks.size(), 2u);
    for (const DecalRequest &mark : sMarks)
    {
        EXPECT_LT(Length3(mark.mPosition - impact.mPosition), 0.01f);
        EXPECT_LT(Length3(mark.mNormal - impact.mNormal), 0.01f);
        EXPECT_EQ(mark.mEffect, 55u);
        EXPECT_EQ(mark.mInstigator, kShooter);
        EXPECT_EQ(mark.mStruck, crate);
    }
}
}
