// The replicated fields of each class. Offsets refer to its state structure, which is declared beside the class.

#include "entity/messages/message_ids.h"
#include "net/replication/descriptor.h"

namespace Kovra
{
using enum FieldType;
using enum SendMode;

static constexpr f32 kLongestTime = 65535; // seconds, in 26 bits

// The 26 bits split the 65535 seconds into steps of about a millisecond. Larger times arrive as
// 65535.
static constexpr void AddTime(ReplicationDescriptor &descriptor, u32 offset)
{
    descriptor.AddRangedFloatFields(offset, 26, 0, kLongestTime, WhenChanged, 0.001f);
}

/// Fields of ObjectStatePayload.
static constexpr void AddPhysicalObject(ReplicationDescriptor &descriptor)
{
    // Covers bytes 0 to 67, so a class that builds on this adds its own fields from 68. A count
    // stands for neighbours: two Signed32 at 36 take the offsets 36 and 40. The 17-bit field is
    // read back with its upper bits cleared, so it can carry 0 to 131071.
    descriptor.AddBitfieldField(0, 3)
        .AddDescriptorFields(Rotation, 4, BeyondTolerance, 0.01f)
        .AddDescriptorFields(Position, 20, BeyondTolerance, 0.01f)
        .AddRangedFloatFields(32, 8, 0, 255, BeyondTolerance, 1)
        .AddDescriptorFields(Signed32, 36, WhenChanged, 0, 2)
        .AddDescriptorFields(Unsigned32, 44)
        .AddIntFields(48, 32, 17)
        .AddDescriptorFields(Id, 52)
        .AddDescriptorFields(Signed32, 56, WhenChanged, 0, 3);
}

/// Fields of FullObjectStatePayload. turn: tolerance of the rotation.
static constexpr void AddObject(ReplicationDescriptor &descriptor, f32 turn)
{
    // Reaches byte 78, and the classes that add to it go on at 80. The float at 52 is WithAll:
    // IsFieldChanged returns false for it however much it changes, so it travels only with full
    // updates.
    descriptor.AddDescriptorFields(Rotation, 0, BeyondTolerance, turn)
        .AddDescriptorFields(Position, 16, BeyondTolerance, 0.01f)
        .AddRangedFloatFields(28, 8, 0, 255, BeyondTolerance, 1)
        .AddDescriptorFields(Signed32, 32, WhenChanged, 0, 4)
        .AddDescriptorFields(Unsigned32, 48)
        .AddDescriptorFields(Float, 52, WithAll)
        .AddDescriptorFields(Float, 56)
        .AddDescriptorFields(Signed32, 60)
        .AddDescriptorFields(Id, 64)
        .AddDescriptorFields(Signed32, 68, WhenChanged, 0, 2)
        .AddDescriptorFields(Unsigned16, 76)
        .AddDescriptorFields(SignedByte, 78);
}

/// Fields of BasicObjectStatePayload. turn, distance: tolerances of rotation and position.
static constexpr void AddMover(ReplicationDescriptor &descriptor, f32 turn, f32 distance)
{
    // Ends before byte 52. With 10 bits for 0 to 1023, the number at 32 has one step per unit. A
    // change by exactly 1 doesn't count yet, because the difference must exceed the tolerance.
    descriptor.AddBitfieldField(0, 2)
        .AddDescriptorFields(Rotation, 4, BeyondTolerance, turn)
        .AddDescriptorFields(Position, 20, BeyondTolerance, distance)
        .AddRangedFloatFields(32, 10, 0, 1023, BeyondTolerance, 1)
        .AddIntFields(36, 32, 17)
        .AddDescriptorFields(Id, 40)
        .AddDescriptorFields(Signed32, 44, WhenChanged, 0, 2);
}

static constexpr void AddVehicle(ReplicationDescriptor &descriptor)
{
    // Much finer than for actors: a rotation tolerance of 0.00001 is exceeded by a turn of about
    // half a degree, while 0.01 needs about 16 degrees.
    AddMover(descriptor, 0.00001f, 0.001f);
    AddTime(descriptor, 52);
    descriptor.AddIntFields(56, 32, 3)
        .AddRangedFloatFields(60, 8, -1, 1, WhenChanged, 0.01f)
        .AddDescriptorFields(Signed32, 64, WhenChanged, 0, 3);
}

/// Fields for the speed and the positions of two wheels.
static constexpr void AddWheels(ReplicationDescriptor &descriptor)
{
    // Continues where AddVehicle ends, at 76. The two positions take the bytes 80 to 103, so
    // further fields begin at 104.
    descriptor.AddRangedFloatFields(76, 10, -7, 7, WhenChanged, 0.01f)
        .AddDescriptorFields(Position, 80, BeyondTolerance, 0.0001f, 2);
}

static constexpr ReplicationDescriptor MakeTank()
{
    // A tank can't use AddWheels, since its own fields occupy the bytes from 76 on. The last
    // argument is the size of the state: the final field lies at 128 and takes 4 bytes, which
    // gives 132.
    ReplicationDescriptor tank(MessageId::ClassState, 0x8017, 132);
    AddVehicle(tank);
    tank.AddRangedFloatFields(76, 8, -1, 1, WhenChanged, 0.01f)
        .AddDescriptorFields(Signed32, 80)
        .AddDescriptorFields(Position, 84, BeyondTolerance, 0.0001f, 2)
        .AddDescriptorFields(Signed32, 108)
        .AddRangedFloatFields(112, 8, -1, 1, WhenChanged, 0.01f, 4)
        .AddIntFields(128, 32, 2);
    return tank;
}

static constexpr ReplicationDescriptor MakeTruck()
{
    ReplicationDescriptor truck(MessageId::ClassState, 0x8016, 108);
    AddVehicle(truck);
    AddWheels(truck);
    // The one field that a passenger car lacks. It brings the size from 104 to 108.
    truck.AddDescriptorFields(Signed32, 104);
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
    // Starts where AddWheels ends. The four numbers lie at 124, 128, 132 and 136. With 8 bits for
    // -1 to 1, one step is 2 / 255, or about 0.008.
    car.AddRangedFloatFields(104, 8, -1, 1, WhenChanged, 0.01f)
        .AddDescriptorFields(Signed32, 108)
        .AddDescriptorFields(Position, 112, BeyondTolerance, 0.0001f)
        .AddRangedFloatFields(124, 8, -1, 1, WhenChanged, 0.01f, 4)
        .AddIntFields(140, 32, 2);
    return car;
}

static constexpr ReplicationDescriptor MakePhysicsObject()
{
    ReplicationDescriptor object(MessageId::ClassState, 7, 72);
    AddPhysicalObject(object);
    // Three single bytes at 68, 69 and 70. Byte 71 only fills the state up to 72; no field covers
    // it, so it is neither compared nor sent.
    object.AddDescriptorFields(UnsignedByte, 68, WhenChanged, 0, 3);
    return object;
}

static constexpr ReplicationDescriptor MakePickup()
{
    ReplicationDescriptor pickup(MessageId::ClassState, 92, 76);
    AddPhysicalObject(pickup);
    // The first two are separate bytes and need a storage size of 8. With 32, reading the one at
    // 68 would also overwrite the one at 69.
    pickup.AddIntFields(68, 8, 1).AddIntFields(69, 8, 3).AddIntFields(72, 32, 2);
    return pickup;
}

static constexpr ReplicationDescriptor MakePlayerInfo()
{
    ReplicationDescriptor player(MessageId::ClassState, 0x800A, 16);
    // Only the lowest 5 bits of the word at 4 are sent. The receiver keeps the other 27 as they
    // were.
    player.AddDescriptorFields(Id, 0).AddBitfieldField(4, 5).AddDescriptorFields(Signed32, 8);
    AddTime(player, 12);
    return player;
}

/// Fields of ActorState.
static constexpr ReplicationDescriptor MakeActor(u16 classId)
{
    // An actor uses 37 of the 40 fields that kMostFields allows. AddField doesn't check the limit,
    // but the table below is constexpr, so a 41st field would fail to compile.
    ReplicationDescriptor actor(MessageId::ClassState, classId, 196);
    AddMover(actor, 0.01f, 0.01f);
    // No field covers the words at 104 and 116, so changes there go unnoticed and don't arrive.
    actor.AddDescriptorFields(Signed32, 52)
        .AddDescriptorFields(Float, 56)
        .AddDescriptorFields(Signed32, 60)
        .AddDescriptorFields(Position, 64, WhenChanged, 0.01f)
        .AddDescriptorFields(Rotation, 76, WhenChanged, 0.01f)
        .AddBitfieldField(92, 3)
        .AddRangedFloatFields(96, 8, -1, 1, BeyondTolerance, 0.001f, 2)
        .AddRangedFloatFields(108, 8, -1, 1, BeyondTolerance, 0.001f, 2)
        .AddIntFields(120, 32, 2)
        .AddIntFields(124, 32, 4)
        .AddBitfieldField(128, 32)
        .AddBitfieldField(132, 15)
        .AddBitfieldField(136, 13)
        .AddIntFields(140, 8, 2);
    AddTime(actor, 144);
    actor.AddDescriptorFields(Id, 148)
        .AddIntFields(152, 32, 2)
        .AddRangedFloatFields(156, 8, -1, 1, WhenChanged, 0.01f, 4);
    AddTime(actor, 172);
    actor.AddDescriptorFields(Signed32, 176).AddDescriptorFields(Id, 180);
    AddTime(actor, 184);
    AddTime(actor, 188);
    actor.AddDescriptorFields(Id, 192);
    return actor;
}

static constexpr ReplicationDescriptor MakeProjectile()
{
    ReplicationDescriptor projectile(MessageId::ClassState, 0x800B, 104);
    AddObject(projectile, 0.01f);
    // Starts at 80, behind the fields of AddObject. The three bytes after the one at 88 have no
    // field, since the next word starts at 92.
    projectile.AddDescriptorFields(Signed32, 80)
        .AddDescriptorFields(Float, 84)
        .AddDescriptorFields(UnsignedByte, 88)
        .AddDescriptorFields(Signed32, 92, WhenChanged, 0, 2)
        .AddDescriptorFields(Id, 100);
    return projectile;
}

static constexpr ReplicationDescriptor MakeLift()
{
    ReplicationDescriptor lift(MessageId::ClassState, 21, 80);
    AddObject(lift, 0.00001f); // the end of a drawbridge is far from its hinge
    return lift;
}

// Containers: eight state codes, then the positions of their pieces

static constexpr ReplicationDescriptor MakeContainer(MessageId message, u16 size)
{
    // All container messages share class 83 and these eight bytes, so the lookup tells them apart
    // by the message alone.
    ReplicationDescriptor container(message, 83, size);
    container.AddDescriptorFields(SignedByte, 0, WhenChanged, 0, 8);
    return container;
}

static constexpr ReplicationDescriptor MakeMovedContainer()
{
    // The calls return a reference to the temporary container. Returning by value copies it in
    // time; a returned reference would dangle.
    return MakeContainer(MessageId::OneMemberMoved, 40)
        .AddDescriptorFields(Position, 8, BeyondTolerance, 0.0075f)
        .AddDescriptorFields(Rotation, 20, BeyondTolerance, 0.0001f)
        .AddDescriptorFields(SmallSigned, 36);
}

static constexpr ReplicationDescriptor MakeBrokenContainer()
{
    ReplicationDescriptor container = MakeContainer(MessageId::MembersMoved, 172);
    container.AddIntFields(8, 32, 3);
    // Runs for 12, 44, 76, 108 and 140, thus for five pieces of 32 bytes each: 12 for the
    // position, 16 for the rotation and 4 for a number.
    for (u32 piece = 12; piece < 172; piece += 32)
    {
        container.AddDescriptorFields(OptionalPosition, piece, BeyondTolerance, 0.0075f)
            .AddDescriptorFields(OptionalRotation, piece + 12, BeyondTolerance, 0.0001f)
            .AddDescriptorFields(SmallSigned, piece + 28);
    }
    return container;
}

// Batches name fields by their index, so the order of the Add calls above is part of the format:
// moving or inserting one changes what both ends must agree on. The order of the entries here
// doesn't matter as long as no two fit the same message and class.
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
    // The first match wins. An entry of class 0 fits all classes, so it would have to stand behind
    // the entries for single classes with the same message, or it would hide them. The result
    // points into the static table and stays valid.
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
