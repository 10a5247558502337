#include "entity/classes/nodes/node.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "entity/classes/nodes/node_tree.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/volume_base.h"
#include "entity/messages/entity_message.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
namespace
{
constexpr u32 kNodeVersion = 3;
constexpr u32 kOrientedNodeVersion = 1;

// Bits of the stored flags.
constexpr u32 kLinkCountShift = 4;
constexpr u32 kLinkCountMask = Node::kMaxLinks << kLinkCountShift;
}

static constinit ClassInstanceTable<Node> sNodes{512};

const ClassInstanceTable<Node> &GetNodes()
{
    return sNodes;
}

Node::Node(u16 classId, EntityId id) : BaseEntity(classId, id)
{
    RemoveFromSyncTable(*this);
    SetUpdateListExcluded(true);
    sNodes.AddClassInstance(*this);
}

Node::~Node()
{
    sNodes.RemoveClassInstance(*this);
}

bool Node::IsUsable() const
{
    return IsActive() && (mNodeFlags & (UsableByAi | InUse)) == UsableByAi;
}

bool Node::SetInUse(bool inUse)
{
    const u32 before = mNodeFlags;
    mNodeFlags = inUse ? before | InUse : before & ~InUse;
    return mNodeFlags != before;
}

bool Node::SetNodeLinks(Span<const EntityId> links)
{
    if (links.mCount > kMaxLinks || !mNodeLinks.ReserveArray(links.mCount))
    {
        return false;
    }
    mNodeLinks.TruncateArray(0);
    for (const EntityId link : links)
    {
        mNodeLinks.AppendToArray(link);
    }
    return true;
}

bool Node::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::Destroy)
    {
        ForgetTreeNode(*this);
    }
    return BaseEntity::HandleMessage(message);
}

bool Node::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    switch (key)
    {
    case kInUseProperty:
        outValue.AssignBoolValue((mNodeFlags & InUse) != 0);
        return true;
    case PositionProperty:
        outValue.AssignVector3Value(mPosition);
        return true;
    default:
        return BaseEntity::GetProperty(key, outValue, query);
    }
}

void Node::StopAtNewerRecord(Stream &stream, u16 recordClass) const
{
    if (GetClassId() != recordClass)
    {
        stream.Fail("the node in a record is of a newer version");
    }
}

void Node::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > 0)
    {
        BaseEntity::Read(stream);
    }
    if (version > kNodeVersion)
    {
        StopAtNewerRecord(stream, kClass);
        return;
    }
    const u32 flags = ReadStreamU32(stream);
    mNodeFlags = flags & ~kLinkCountMask;
    mPosition = ReadVector3(stream);
    EntityId links[kMaxLinks];
    const u32 count = (flags & kLinkCountMask) >> kLinkCountShift;
    if (ReadStreamBytes(stream, count * sizeof(EntityId), links) && !SetNodeLinks({links, count}))
    {
        stream.Fail("no memory for the links of a node");
    }
    if (version == kNodeVersion)
    {
        ReadStreamU32(stream);
    }
    if (version < 2)
    {
        mOwnState = flags & EnabledInOldRecords ? Enabled : 0;
        mStateApplied = false;
    }
}

void Node::Write(Stream &stream) const
{
    WriteStreamU32(stream, kNodeVersion);
    BaseEntity::Write(stream);
    WriteStreamU32(stream, mNodeFlags | mNodeLinks.GetCount() << kLinkCountShift);
    WriteStreamVector3(stream, mPosition);
    WriteStreamBytes(stream, mNodeLinks.GetCount() * sizeof(EntityId), mNodeLinks.GetData());
    WriteStreamU32(stream, 0);
}

bool OrientedNode::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    const Quaternion q = GetRotation();
    if (key == RotationProperty)
    {
        outValue.AssignFourWordValue({q.x, q.y, q.z, q.w});
        return true;
    }
    return GetPlaceProperty(key, mPosition, MatrixFromQuaternion(q), outValue) ||
           Node::GetProperty(key, outValue, query);
}

void OrientedNode::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    Node::Read(stream);
    if (version == 0)
    {
        SetRotation(QuaternionFromMatrix3(MatrixFromEulerAngles(ReadVector3(stream))));
    }
    else if (version == kOrientedNodeVersion)
    {
        mPackedRotation = ReadStreamU32(stream);
    }
    else
    {
        StopAtNewerRecord(stream, kClass);
    }
}

void OrientedNode::Write(Stream &stream) const
{
    WriteStreamU32(stream, kOrientedNodeVersion);
    Node::Write(stream);
    WriteStreamU32(stream, mPackedRotation);
}

extern const EntityClass KovraEntityClass_Node = {Node::kClass, "KovraEntityClass_Node", CreateEntity<Node>};

extern const EntityClass KovraEntityClass_OrientedNode = {
    OrientedNode::kClass, "KovraEntityClass_OrientedNode", CreateEntity<OrientedNode>};
}
