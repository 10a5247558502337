#include "render/materials/material_table.h"

#include "core/containers/dynamic_array.h"
#include "core/threads/lock.h"
#include "physics/collision/surface.h"
#include "render/materials/material_remaps.h"
#include "render/materials/texture_animation.h"

// Readers walk the chains without a lock: a material is complete when its link is written, and nothing in front of it
// changes any more.

namespace Kovra
{
namespace
{
constexpr u32 kBuckets = 1024;

// Bits of the collision flags.
constexpr u16 kSeeThrough = 2;
constexpr u16 kBodiesPass = 4;
constexpr u16 kRaysPass = 0x28;

struct MaterialNode
{
    MaterialRecord mMaterial;
    MaterialNode *mNext;
};

struct MaterialTable
{
    MaterialNode *mBuckets[kBuckets] = {};
    ReentrantLock mLock; // of those who add
    u32 mRevision = 0;
    bool mIsStartupOver = false;
    u32 mNextRow = 0;
    u32 mStartupRows = 0;
};
}

static MaterialTable sTable;
static DynamicArray<MaterialRecord *> sAnimated; // those with a texture animation, as of sAnimatedRevision
static u32 sAnimatedRevision = 0;

static MaterialNode *LoadLink(MaterialNode *const &link)
{
    return __atomic_load_n(&link, __ATOMIC_ACQUIRE);
}

/// Returns null if there is no such material, not the default one.
static MaterialRecord *FindInTable(NameHash material)
{
    MaterialNode *node = LoadLink(sTable.mBuckets[material % kBuckets]);
    while (node && node->mMaterial.mHash != material)
    {
        node = node->mNext;
    }
    return node ? &node->mMaterial : nullptr;
}

const MaterialRecord *FindMaterial(NameHash material, bool useRemap)
{
    const NameHash wanted = useRemap ? RemapMaterial(material) : material;
    const MaterialRecord *found = wanted ? FindInTable(wanted) : nullptr;
    return found ? found : FindInTable(kDefaultMaterial);
}

u16 GetMaterialFlags(NameHash material)
{
    const MaterialRecord *found = FindInTable(material);
    return found ? __atomic_load_n(&found->mSurfaceFlags, __ATOMIC_RELAXED) : u16(0);
}

static u16 ComputeMaterialFlags(const MaterialRecord &material)
{
    const u32 animated = ApplyTextureAnimationFlags(material.mTextureAnimation, nullptr, 0);
    const bool isHidden = material.mVisibility == MaterialVisibility::Hidden || (animated & kAnimationHides);
    return u16((isHidden ? kSeeThrough : 0) | (animated & kAnimationLetsBodiesPass ? kBodiesPass : 0) |
               (animated & kAnimationLetsRaysPass ? kRaysPass : 0));
}

MaterialRecord *InsertMaterial(const MaterialRecord &material, bool &outIsNew)
{
    const ScopedLock lock(sTable.mLock);
    outIsNew = false;
    if (MaterialRecord *earlier = FindInTable(material.mHash))
    {
        return earlier;
    }
    MaterialNode *&bucket = sTable.mBuckets[material.mHash % kBuckets];
    auto *node = new MaterialNode{material, bucket};
    node->mMaterial.mIsOfStartup = !sTable.mIsStartupOver;
    node->mMaterial.mSurfaceFlags = ComputeMaterialFlags(material);
    __atomic_store_n(&bucket, node, __ATOMIC_RELEASE);
    RaiseMaterialRevision();
    outIsNew = true;
    return &node->mMaterial;
}

u32 GetMaterialRevision()
{
    return __atomic_load_n(&sTable.mRevision, __ATOMIC_RELAXED);
}

void RaiseMaterialRevision()
{
    __atomic_add_fetch(&sTable.mRevision, 1, __ATOMIC_RELAXED);
}

template <class Visit>
static void VisitMaterials(Visit &&visit)
{
    for (MaterialNode *const &bucket : sTable.mBuckets)
    {
        for (MaterialNode *node = LoadLink(bucket); node; node = node->mNext)
        {
            visit(node->mMaterial);
        }
    }
}

static void FindAnimatedMaterials()
{
    sAnimatedRevision = GetMaterialRevision();
    sAnimated.TruncateArray(0);
    VisitMaterials(
        [](MaterialRecord &material)
        {
            if (material.mTextureAnimation)
            {
                sAnimated.GrowAndAppend(&material);
            }
        });
}

void UpdateMaterialFlags()
{
    if (sAnimatedRevision != GetMaterialRevision())
    {
        FindAnimatedMaterials();
    }
    for (MaterialRecord *material : sAnimated)
    {
        const u16 flags = ComputeMaterialFlags(*material);
        if ((flags ^ material->mSurfaceFlags) & kBodiesPass)
        {
            RaiseSurfaceRevision();
        }
        __atomic_store_n(&material->mSurfaceFlags, flags, __ATOMIC_RELAXED);
    }
}

void EndStartupMaterials()
{
    sTable.mIsStartupOver = true;
    sTable.mStartupRows = sTable.mNextRow;
}

void ClearMaterials(bool all)
{
    for (MaterialNode *&bucket : sTable.mBuckets)
    {
        MaterialNode **link = &bucket;
        while (MaterialNode *node = *link)
        {
            if (!all && node->mMaterial.mIsOfStartup)
            {
                link = &node->mNext;
                continue;
            }
            *link = node->mNext;
            delete node;
        }
    }
    ClearMaterialRemapSet();
    if (all)
    {
        FreeMaterialRemapSets();
        sTable.mIsStartupOver = false;
        sTable.mStartupRows = 0;
    }
    sTable.mNextRow = sTable.mIsStartupOver || all ? sTable.mStartupRows : sTable.mNextRow;
    sAnimated.ClearBuffer();
    RaiseMaterialRevision();
}

u32 GetNextLookupRow()
{
    return sTable.mNextRow;
}

void TakeLookupRows(u32 count)
{
    sTable.mNextRow += count;
}
}
