#include "tests/game/object_fixture.h"

#include "core/text/name_hash.h"
#include "entity/core/entity_record.h"
#include "entity/core/entity_sync.h"
#include "physics/collision/ray_cast.h"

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

TEST_F(Objects, CrateFallsAndItsClientHalfFollowsSmoothly)
{
    const PhysicsObject &crate = AddCrate({0, -3, 0});
    const PhysicalObjectClient *client = FindPhysicalObjectClient(crate.GetId());
    ASSERT_NE(client, nullptr);
    // Frames have one or two steps in turn; what is seen must fall evenly all the same.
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

    // Switched off while it is frozen, it goes; switched on again it comes back.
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
        // Exactly as large, so that the sanitizer sees a read beyond it.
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

    // On a machine where the entity isn't.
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

    // Places come ten times a second. In between it moves.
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
}
