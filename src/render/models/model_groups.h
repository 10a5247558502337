#pragma once

// Shared by all code that draws models. Private to this folder.

#include "render/core/view.h"
#include "render/materials/material_drawing.h"
#include "render/materials/material_table.h"
#include "render/models/model_drawing.h"

namespace Kovra
{
/// A group of triangles with its materials.
struct GroupDraw
{
    const MeshGroup *mGroup;
    u32 mFirstIndex;
    const MaterialRecord *mFirst;
    const MaterialRecord *mSecond;

    void Draw() const { gContext->DrawIndexed(mGroup->mIndexCount, mFirstIndex); }
};

/// Calls visit(group) for groups that have a material.
template <class Visit>
void VisitAllGroups(const MeshRecord &mesh, bool useRemap, Visit &&visit)
{
    u32 first = 0;
    for (const MeshGroup &group : mesh.mGroups)
    {
        const GroupDraw draw = {
            &group, first, FindMaterial(group.mMaterial, useRemap), FindMaterial(group.mSecondMaterial, useRemap)};
        first += group.mIndexCount;
        if (draw.mFirst)
        {
            visit(draw);
        }
    }
}

/// Calls visit(group) for groups that are visible in this half of the frame.
template <class Visit>
void VisitGroups(const MeshRecord &mesh, bool useRemap, Visit &&visit)
{
    const auto visitSeen = [&](const GroupDraw &draw)
    {
        if (!IsMaterialHidden(*draw.mFirst) && draw.mFirst->IsTranslucent() == IsDrawingTranslucentModels())
        {
            visit(draw);
        }
    };
    VisitAllGroups(mesh, useRemap, visitSeen);
}

/// Returns the matrix of the current view, as of BeginModelBatch.
const Matrix4 &GetModelViewProjection();
/// Draws only the first parts of the instance and its attachments, in the current half of the frame.
void DrawModelParts(ModelInstance &instance, u32 slots);

/// Draws the lit colour of opaque groups into the bound target, with this light instead of the surrounding one.
void DrawModelInLight(ModelInstance &instance, const AmbientLight &light);

void BindMesh(const MeshRecord &mesh);
/// Fills and binds the constants of an instance.
bool UploadSkinConstants(ModelInstance &instance);
/// Picks the level of detail by the distance from the current view. Null: too far away.
const ModelResource *SelectLevel(ModelInstance &instance, const ModelResource &part);

/// Calls consume(mesh) for the parts of an instance, each at its level of detail.
template <class Consume>
void ForEachModelPartLod(ModelInstance &instance, u32 firstSlot, u32 slots, Consume &&consume)
{
    for (u32 slot = firstSlot; slot < firstSlot + slots; ++slot)
    {
        const ModelResource *part = instance.GetPart(slot);
        const ModelResource *level = part ? SelectLevel(instance, *part) : nullptr;
        const MeshRecord *mesh = level ? GetModelMesh(*level) : nullptr;
        if (mesh && !mesh->mGroups.IsEmpty())
        {
            BindMesh(*mesh);
            consume(*mesh);
        }
    }
}
}
