#include "world/object_template.h"

#include "core/streams/record_fields.h"
#include "resources/blueprints/blueprints.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"
#include "world/container_record.h"
#include "world/object_state.h"
#include "world/object_store.h"
#include "world/object_types.h"
#include "world/world_object.h"

namespace Kovra
{
static LoadSetStore<ObjectTemplate> sTemplates;
static DynamicArray<ObjectTemplate *> sReplaced;

/// Alias after alias; data that leads in a circle ends here.
static constexpr u32 kLongestAliasChain = 16;

const Blueprint *ObjectTemplate::FindObjectBlueprint() const
{
    return mBlueprintName ? FindBlueprint(GetBlueprintCategory(), mBlueprintName) : nullptr;
}

void ObjectTemplate::Load(Stream &stream)
{
    RecordFields fields(stream, true);
    TransferFields(fields);
}

void ObjectTemplate::Write(Stream &stream) const
{
    RecordFields fields(stream, false);
    TransferFields(fields);
}

void ObjectTemplate::TransferHeader(RecordFields &fields) const
{
    const u32 version = fields.Version(1);
    fields(mId);
    fields.If(version >= 1, mBlueprintName);
}

bool AddObjectTemplate(ObjectTemplate *objectTemplate)
{
    if (!objectTemplate)
    {
        return false;
    }
    const u32 id = objectTemplate->mId;
    const ObjectTemplate *earlier = sTemplates.ShareStoreEntry(id);
    if (!earlier)
    {
        return sTemplates.InsertStoreEntry(id, objectTemplate) == objectTemplate;
    }
    if (objectTemplate->mVersion <= earlier->mVersion)
    {
        delete objectTemplate;
        return false;
    }
    sReplaced.GrowAndAppend(sTemplates.ReplaceStoreEntry(id, objectTemplate));
    return true;
}

ObjectTemplate *FindTypedRecordById(u32 id)
{
    return sTemplates.FindStoreEntry(id);
}

void FreeReplacedTemplates()
{
    for (ObjectTemplate *objectTemplate : sReplaced)
    {
        delete objectTemplate;
    }
    sReplaced.ClearBuffer();
}

void ClearObjectTemplates()
{
    FreeReplacedTemplates();
    sTemplates.ClearStore();
}

bool ReadTemplateChunk(const ChunkHeader &header, Stream &stream)
{
    ObjectTemplate *objectTemplate = header.mVersion & 0xFFFF ? nullptr : CreateTemplateByType(ReadStreamU32(stream));
    if (!objectTemplate)
    {
        return false;
    }
    objectTemplate->Load(stream);
    if (stream.HasFailed())
    {
        delete objectTemplate;
        return false;
    }
    objectTemplate->mVersion = u16(header.mVersion >> 16);
    AddObjectTemplate(objectTemplate);
    return true;
}

void WriteObjectTemplate(const ObjectTemplate &objectTemplate, Stream &file)
{
    BeginChunk(file, ChunkCode("CONA"), u32(objectTemplate.mVersion) << 16, 0);
    WriteStreamU32(file, u32(objectTemplate.mType));
    objectTemplate.Write(file);
    EndChunk(file);
}

// Creating objects

const ObjectTemplate *ResolveAlias(const ObjectTemplate *objectTemplate)
{
    for (u32 step = 0; objectTemplate && objectTemplate->mType == WorldObjectType::Alias; ++step)
    {
        const u32 target = static_cast<const AliasTemplate *>(objectTemplate)->mTarget;
        objectTemplate = target && step < kLongestAliasChain ? FindTypedRecordById(target) : nullptr;
    }
    return objectTemplate;
}

WorldObjectType ResolveAliasType(const ObjectTemplate &objectTemplate)
{
    if (objectTemplate.mType != WorldObjectType::Alias)
    {
        return objectTemplate.mType;
    }
    const u32 target = static_cast<const AliasTemplate &>(objectTemplate).mTarget;
    const ObjectTemplate *other = target ? FindTypedRecordById(target) : nullptr;
    return other ? other->mType : WorldObjectType::None;
}

static WorldObject *CreateFromTemplate(ObjectTemplate &objectTemplate, ContainerRecord &record, WorldObject *outer)
{
    WorldObject *object =
        record.mObjectCount < kMostObjects ? CreateWorldObjectByType(objectTemplate, record, outer) : nullptr;
    objectTemplate.mUseCount += object != nullptr;
    return object;
}

WorldObject *CreateWorldObject(u32 templateId, ContainerRecord &record, WorldObject *outer)
{
    ObjectTemplate *objectTemplate = templateId ? FindTypedRecordById(templateId) : nullptr;
    return objectTemplate ? CreateFromTemplate(*objectTemplate, record, outer) : nullptr;
}

bool KeepsMember(const ObjectTemplate &objectTemplate)
{
    const WorldObjectType type = ResolveAliasType(objectTemplate);
    return type == WorldObjectType::Compound || type == WorldObjectType::Value || type == WorldObjectType::ShapeVolume;
}

WorldObject *CreateCompoundMember(u32 templateId, ContainerRecord &record, WorldObject *outer)
{
    ObjectTemplate *objectTemplate = templateId ? FindTypedRecordById(templateId) : nullptr;
    return objectTemplate && KeepsMember(*objectTemplate) ? CreateFromTemplate(*objectTemplate, record, outer)
                                                          : nullptr;
}

ObjectState *CreateObjectState(u32 templateId, ObjectStateOwner &owner, ObjectState *outer)
{
    const ObjectTemplate *objectTemplate = templateId ? ResolveAlias(FindTypedRecordById(templateId)) : nullptr;
    return objectTemplate && owner.mStateCount < kMostObjects
               ? CreateObjectStateByType(*FindTypedRecordById(objectTemplate->mId), owner, outer)
               : nullptr;
}
}
