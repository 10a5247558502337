// What travels of each class: offsets are those of its state's structure, which stands beside the class.

#include "entity/messages/message_ids.h"
#include "net/replication/descriptor.h"

namespace Kovra
{
using enum FieldType;
using enum SendMode;

static constexpr f32 kLongestTime = 65535; // seconds, in 26 bits

static constexpr void AddTime(ReplicationDescriptor &descriptor, u32 offset)
{
    descriptor.AddRanged(offset, 26, 0, kLongestTime, WhenChanged, 0.001f);
}

/// ObjectStatePayload
static constexpr void AddPhysicalObject(ReplicationDescriptor &descriptor)
{
    descriptor.AddBitRange(0, 3)
        .Add(Rotation, 4, BeyondTolerance, 0.01f)
        .Add(Position, 20, BeyondTolerance, 0.01f)
        .AddRanged(32, 8, 0, 255, BeyondTolerance, 1)
        .Add(Signed32, 36, WhenChanged, 0, 2)
        .Add(Unsigned32, 44)
        .AddLowBits(48, 32, 17)
        .Add(Id, 52)
        .Add(Signed32, 56, WhenChanged, 0, 3);
}

/// FullObjectStatePayload
static constexpr void AddObject(ReplicationDescriptor &descriptor)
{
    descriptor.Add(Rotation, 0, BeyondTolerance, 0.01f)
        .Add(Position, 16, BeyondTolerance, 0.01f)
        .AddRanged(28, 8, 0, 255, BeyondTolerance, 1)
        .Add(Signed32, 32, WhenChanged, 0, 4)
        .Add(Unsigned32, 48)
        .Add(Float, 52, WithAll)
        .Add(Float, 56)
        .Add(Signed32, 60)
        .Add(Id, 64)
        .Add(Signed32, 68, WhenChanged, 0, 2)
        .Add(Unsigned16, 76)
        .Add(SignedByte, 78);
}

/// BasicObjectStatePayload, and where it moves how finely
static constexpr void AddMover(ReplicationDescriptor &descriptor, f32 turn, f32 distance)
{
    descriptor.AddBitRange(0, 2)
        .Add(Rotation, 4, BeyondTolerance, turn)
        .Add(Position, 20, BeyondTolerance, distance)
        .AddRanged(32, 10, 0, 1023, BeyondTolerance, 1)
        .AddLowBits(36, 32, 17)
        .Add(Id, 40)
        .Add(Signed32, 44, WhenChanged, 0, 2);
}

static constexpr void AddVehicle(ReplicationDescriptor &descriptor)
{
    AddMover(descriptor, 0.00001f, 0.001f);
    AddTime(descriptor, 52);
    descriptor.AddLowBits(56, 32, 3).AddRanged(60, 8, -1, 1, WhenChanged, 0.01f).Add(Signed32, 64, WhenChanged, 0, 3);
}

/// Speed, and where two wheels stand.
static constexpr void AddWheels(ReplicationDescriptor &descriptor)
{
    descriptor.AddRanged(76, 10, -7, 7, WhenChanged, 0.01f).Add(Position, 80, BeyondTolerance, 0.0001f, 2);
}

static constexpr ReplicationDescriptor MakeTank()
{
    ReplicationDescriptor tank(MessageId::ClassState, 0x8017, 132);
    AddVehicle(tank);
    tank.AddRanged(76, 8, -1, 1, WhenChanged, 0.01f)
        .Add(Signed32, 80)
        .Add(Position, 84, BeyondTolerance, 0.0001f, 2)
        .Add(Signed32, 108)
        .AddRanged(112, 8, -1, 1, WhenChanged, 0.01f, 4)
        .AddLowBits(128, 32, 2);
    return tank;
}

static constexpr ReplicationDescriptor MakeTruck()
{
    ReplicationDescriptor truck(MessageId::ClassState, 0x8016, 108);
    AddVehicle(truck);
    AddWheels(truck);
    truck.Add(Signed32, 104);
    return truck;
}

static constexpr ReplicationDescriptor MakePassengerCar()
{
    ReplicationDescriptor car(MessageId::ClassState, 0x801D, 104);
    AddVehicle(car);
    AddWheels(car);
    return car;
}

static constexpr ReplicationDescriptor MakeArmouredCar()
{
    ReplicationDescriptor car(MessageId::ClassState, 0x801E, 144);
    AddVehicle(car);
    AddWheels(car);
    car.AddRanged(104, 8, -1, 1, WhenChanged, 0.01f)
        .Add(Signed32, 108)
        .Add(Position, 112, BeyondTolerance, 0.0001f)
        .AddRanged(124, 8, -1, 1, WhenChanged, 0.01f, 4)
        .AddLowBits(140, 32, 2);
    return car;
}

static constexpr ReplicationDescriptor MakePhysicsObject()
{
    ReplicationDescriptor object(MessageId::ClassState, 7, 72);
    AddPhysicalObject(object);
    object.Add(UnsignedByte, 68, WhenChanged, 0, 3);
    return object;
}

static constexpr ReplicationDescriptor MakePickup()
{
    ReplicationDescriptor pickup(MessageId::ClassState, 92, 76);
    AddPhysicalObject(pickup);
    pickup.AddLowBits(68, 8, 1).AddLowBits(72, 32, 2);
    return pickup;
}

static constexpr ReplicationDescriptor MakePlayerInfo()
{
    ReplicationDescriptor player(MessageId::ClassState, 0x800A, 16);
    player.Add(Id, 0).AddBitRange(4, 5).Add(Signed32, 8);
    AddTime(player, 12);
    return player;
}

/// ActorState
static constexpr ReplicationDescriptor MakeActor(u16 classId)
{
    ReplicationDescriptor actor(MessageId::ClassState, classId, 196);
    AddMover(actor, 0.01f, 0.01f);
    actor.Add(Signed32, 52)
        .Add(Float, 56)
        .Add(Signed32, 60)
        .Add(Position, 64, WhenChanged, 0.01f)
        .Add(Rotation, 76, WhenChanged, 0.01f)
        .AddBitRange(92, 3)
        .AddRanged(96, 8, -1, 1, BeyondTolerance, 0.001f, 2)
        .AddRanged(108, 8, -1, 1, BeyondTolerance, 0.001f, 2)
        .AddLowBits(120, 32, 2)
        .AddLowBits(124, 32, 4)
        .AddBitRange(128, 32)
        .AddBitRange(132, 15)
        .AddBitRange(136, 13)
        .AddLowBits(140, 8, 2);
    AddTime(actor, 144);
    actor.Add(Id, 148).AddLowBits(152, 32, 2).AddRanged(156, 8, -1, 1, WhenChanged, 0.01f, 4);
    AddTime(actor, 172);
    actor.Add(Signed32, 176).Add(Id, 180);
    AddTime(actor, 184);
    AddTime(actor, 188);
    actor.Add(Id, 192);
    return actor;
}

static constexpr ReplicationDescriptor MakeProjectile()
{
    ReplicationDescriptor projectile(MessageId::ClassState, 0x800B, 104);
    AddObject(projectile);
    projectile.Add(Signed32, 80).Add(Float, 84).Add(UnsignedByte, 88).Add(Signed32, 92, WhenChanged, 0, 2).Add(Id, 100);
    return projectile;
}

static constexpr ReplicationDescriptor MakeLift()
{
    ReplicationDescriptor lift(MessageId::ClassState, 21, 80);
    AddObject(lift);
    return lift;
}

// Containers: eight codes of states, then where their pieces are

static constexpr ReplicationDescriptor MakeContainer(MessageId message, u16 size)
{
    ReplicationDescriptor container(message, 83, size);
    container.Add(SignedByte, 0, WhenChanged, 0, 8);
    return container;
}

static constexpr ReplicationDescriptor MakeMovedContainer()
{
    return MakeContainer(MessageId::OneMemberMoved, 40)
        .Add(Position, 8, BeyondTolerance, 0.0075f)
        .Add(Rotation, 20, BeyondTolerance, 0.0001f)
        .Add(SmallSigned, 36);
}

static constexpr ReplicationDescriptor MakeBrokenContainer()
{
    ReplicationDescriptor container = MakeContainer(MessageId::MembersMoved, 172);
    container.AddLowBits(8, 32, 3);
    for (u32 piece = 12; piece < 172; piece += 32)
    {
        container.Add(OptionalPosition, piece, BeyondTolerance, 0.0075f)
            .Add(OptionalRotation, piece + 12, BeyondTolerance, 0.0001f)
            .Add(SmallSigned, piece + 28);
    }
    return container;
}

static constexpr ReplicationDescriptor kDescriptors[] = {
    MakeActor(0x8001),
    MakeActor(0x8002),
    MakePlayerInfo(),
    MakeProjectile(),
    MakePhysicsObject(),
    MakePickup(),
    MakeLift(),
    MakeContainer(MessageId::ClassState, 8),
    MakeMovedContainer(),
    MakeBrokenContainer(),
    MakeTruck(),
    MakeTank(),
    MakePassengerCar(),
    MakeArmouredCar(),
};

const ReplicationDescriptor *FindReplicationDescriptor(MessageId message, u16 classId)
{
    for (const ReplicationDescriptor &descriptor : kDescriptors)
    {
        if (descriptor.mMessage == message && (descriptor.mClass == classId || descriptor.mClass == 0))
        {
            return &descriptor;
        }
    }
    return nullptr;
}
}
