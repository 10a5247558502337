#include "entity/classes/nodes/node.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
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

void Node::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kNodeVersion);
    if (version > 0)
    {
        BaseEntity::TransferFields(fields);
    }
    if (version > kNodeVersion)
    {
        return StopAtNewerRecord(fields.GetStream(), kClass);
    }
    const u32 flags = fields.Value(mNodeFlags | mNodeLinks.GetCount() << kLinkCountShift);
    fields.Set(mNodeFlags, flags & ~kLinkCountMask);
    fields(mPosition);
    fields.Elements((flags & kLinkCountMask) >> kLinkCountShift, mNodeLinks);
    fields.Unused(version == kNodeVersion ? 4 : 0);
    if (version < 2)
    {
        fields.Set(mOwnState, flags & EnabledInOldRecords ? Enabled : 0);
        fields.Set(mStateApplied, false);
    }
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

void OrientedNode::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kOrientedNodeVersion);
    Node::TransferFields(fields);
    if (version == 0)
    {
        fields.Edit(*this).SetRotation(QuaternionFromMatrix3(MatrixFromEulerAngles(fields.Value(Vector3()))));
    }
    else
    {
        version == kOrientedNodeVersion ? fields(mPackedRotation) : StopAtNewerRecord(fields.GetStream(), kClass);
    }
}

extern const EntityClass KovraEntityClass_Node = {Node::kClass, "KovraEntityClass_Node", CreateEntity<Node>};

extern const EntityClass KovraEntityClass_OrientedNode = {
    OrientedNode::kClass, "KovraEntityClass_OrientedNode", CreateEntity<OrientedNode>};
}
