#include "render/materials/material_shaders.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/primitives.h"
#include "core/threads/lock.h"
#include "render/core/options.h"
#include "resources/loading/load_sets.h"
#include "resources/stores/resource_chunks.h"
#include "shaders/render.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kShadersVersion = 2;

// The same bits are in shaders/render/material.hlsli.
constexpr u32 kFirstMaps = 0x55555;
constexpr u32 kSecondMaps = kFirstMaps << 1;
constexpr u32 kHasSecond = 1 << 20;
constexpr u32 kRefracts = 1 << 22;
constexpr u32 kIsAdditive = 1 << 23;
constexpr u32 kIsBlended = 1 << 24;
constexpr u32 kIsAlbedoOnly = 1 << 26;
constexpr u32 kIsSoft = 1 << 27;
constexpr u32 kIsModel = 1 << 28;
constexpr u32 kIsTranslucent = 1u << 31; // of the program only

constexpr u32 kReliefMaps =
    GetMapBit(MaterialTexture::Albedo) | GetMapBit(MaterialTexture::Normal) | GetMapBit(MaterialTexture::Specular);
constexpr u32 kBumpyMaps = GetMapBit(MaterialTexture::Albedo) | GetMapBit(MaterialTexture::Normal);
constexpr u32 kCutOutMaps = GetMapBit(MaterialTexture::Albedo) | GetMapBit(MaterialTexture::Transparency);

struct Variant
{
    const char *mName;
    const ShaderCode &mCode;
    u32 mFeatures; // that it can do
};

/// Cheap ones first.
constexpr Variant kVariants[] = {
    {"Plain", Shaders::PlainMaterialPixel, GetMapBit(MaterialTexture::Albedo)},
    {"Bumpy", Shaders::BumpyMaterialPixel, kBumpyMaps},
    {"CutOut", Shaders::CutOutMaterialPixel, kCutOutMaps},
    {"Relief", Shaders::ReliefMaterialPixel, kReliefMaps | kIsModel},
    {"CutOutRelief", Shaders::CutOutReliefMaterialPixel, kReliefMaps | kCutOutMaps | kIsModel},
    {"Mixed", Shaders::MixedMaterialPixel, kBumpyMaps | kBumpyMaps << 1 | kHasSecond},
    {"Single", Shaders::SingleMaterialPixel, ~(kSecondMaps | kHasSecond | kIsTranslucent)},
    {"General", Shaders::GeneralMaterialPixel, ~kIsTranslucent},
    {"Veil", Shaders::VeilMaterialPixel, kCutOutMaps | kIsBlended | kIsAdditive | kIsSoft | kIsTranslucent},
    {"Translucent", Shaders::TranslucentMaterialPixel, ~(kSecondMaps | kHasSecond)},
    {"GeneralTranslucent", Shaders::GeneralTranslucentMaterialPixel, ~0u},
};
constexpr u32 kVariantCount = sizeof(kVariants) / sizeof(kVariants[0]);

/// The variants that the data names.
class MaterialShaderStore final : public LoadSetListener
{
public:
    struct Entry
    {
        u64 mKey;
        u32 mSets; // a bit for each load set that needs it
        u32 mVariant;
    };

    /// kVariantCount when there is none.
    u32 Find(u64 key);
    void Add(u64 key, u32 variant);
    void ReleaseLoadSet(u32 set) override;
    void Clear();

private:
    Entry *FindPlace(u64 key)
    {
        return std::lower_bound(
            mEntries.begin(), mEntries.end(), key, [](const Entry &entry, u64 wanted) { return entry.mKey < wanted; });
    }

    ReentrantLock mLock;
    DynamicArray<Entry> mEntries; // by keys
    bool mIsListening = false;
};
}

static Ref<Shader> sShaders[kVariantCount];
static Ref<GraphicsBuffer> sFeatures;
static u32 sBoundFeatures; // in that buffer
static MaterialShaderStore sStore;

u32 MaterialShaderStore::Find(u64 key)
{
    const ScopedLock lock(mLock);
    const Entry *entry = FindPlace(key);
    return entry != mEntries.end() && entry->mKey == key ? entry->mVariant : kVariantCount;
}

/// The first variant of a key stays.
void MaterialShaderStore::Add(u64 key, u32 variant)
{
    const ScopedLock lock(mLock);
    if (!mIsListening)
    {
        mIsListening = true;
        AddLoadSetListener(*this);
    }
    Entry *entry = FindPlace(key);
    if (entry != mEntries.end() && entry->mKey == key)
    {
        entry->mSets |= GetLoadSetBit();
        return;
    }
    const auto place = static_cast<u32>(entry - mEntries.begin());
    if (mEntries.GrowArray())
    {
        mEntries.InsertArrayElement(place, {key, GetLoadSetBit(), variant});
    }
}

void MaterialShaderStore::ReleaseLoadSet(u32 set)
{
    const ScopedLock lock(mLock);
    u32 kept = 0;
    for (Entry entry : mEntries)
    {
        entry.mSets &= ~(1u << set);
        if (entry.mSets)
        {
            mEntries[kept++] = entry;
        }
    }
    mEntries.TruncateArray(kept);
}

void MaterialShaderStore::Clear()
{
    if (mIsListening)
    {
        RemoveLoadSetListener(*this);
        mIsListening = false;
    }
    mEntries.ClearBuffer();
}

u64 ComputeShaderKey(const MaterialRecord *first, const MaterialRecord *second, bool isModel)
{
    const u64 key = first ? first->mShaderKey : 0;
    const u64 secondKey = second ? (second->mShaderKey & 0xFFFFF) << 1 : 0;
    return key | secondKey | (isModel ? kShaderKeyModel : 0);
}

/// Returns the material's textures that the key names. If the key names none, the material decides.
static u32 FindMaps(u32 keyMaps, const MaterialRecord &material)
{
    u32 maps = 0;
    for (u32 texture = 0; texture < kMaterialTextures; ++texture)
    {
        maps |= material.HasTexture(static_cast<MaterialTexture>(texture)) ? 1u << (2 * texture) : 0;
    }
    return keyMaps ? maps & keyMaps : maps;
}

u32 GetMaterialFeatures(u64 key, const MaterialRecord *first, const MaterialRecord *second)
{
    const u32 low = static_cast<u32>(key);
    u32 features = low & (kIsAlbedoOnly | kIsModel);
    if (first)
    {
        const bool isBlended = first->mBlend != MaterialBlend::Opaque;
        features |= FindMaps(low & kFirstMaps, *first);
        features |= isBlended ? kIsBlended : 0;
        features |= first->mBlend == MaterialBlend::Additive ? kIsAdditive : 0;
        features |= first->IsTranslucent() ? kIsTranslucent : 0;
        features |= first->NeedsScreenCopies() ? kRefracts : 0;
        features |= first->mFlags & kMaterialIsSoft && first->IsTranslucent() ? kIsSoft : 0;
    }
    if (second && second != first && second->mHash != kDefaultMaterial)
    {
        features |= kHasSecond | FindMaps(low >> 1 & kFirstMaps, *second) << 1;
    }
    return gGraphicsOptions.mUseParallaxMapping ? features : features & ~static_cast<u32>(kShaderKeyHeight);
}

Shader *GetMaterialShader(u64 key, u32 features)
{
    const bool isParallaxKey = (key & 0xFFFF) >= 0x4000;
    u32 variant = sStore.Find(isParallaxKey && !gGraphicsOptions.mUseParallaxMapping ? key & ~kShaderKeyHeight : key);
    if (variant == kVariantCount || (kVariants[variant].mFeatures ^ features) & kIsTranslucent)
    {
        variant = 0;
        while (features & ~kVariants[variant].mFeatures)
        {
            ++variant;
        }
    }
    return sShaders[variant];
}

bool HasMaterialShader(u64 key)
{
    return sStore.Find(key) != kVariantCount;
}

void BindMaterialFeatures(u32 features)
{
    if (features != sBoundFeatures)
    {
        sBoundFeatures = features;
        gContext->Update(sFeatures, &features, sizeof(features));
    }
    gContext->SetConstants(ShaderStage::Pixel, 6, sFeatures);
}

void CreateMaterialShaders()
{
    sBoundFeatures = ~0u; // no material has all
    sFeatures = GraphicsDevice::CreateBuffer(16, kBindConstant, BufferUsage::Default, nullptr, 256);
    for (u32 variant = 0; variant < kVariantCount; ++variant)
    {
        sShaders[variant] = GraphicsDevice::CreateShader(kVariants[variant].mCode);
    }
}

void ReleaseMaterialShaders()
{
    for (Ref<Shader> &shader : sShaders)
    {
        shader = nullptr;
    }
    sFeatures = nullptr;
}

void ClearMaterialShaders()
{
    sStore.Clear();
}

static u64 ReadKey(Stream &stream, u32 version)
{
    const u32 low = ReadStreamU32(stream);
    const u32 high = version >= 2 ? ReadStreamU32(stream) : 0x80000000;
    return static_cast<u64>(high) << 32 | low;
}

static void ReadShader(Stream &stream, u32 version)
{
    const u64 key = ReadKey(stream, version);
    const u32 size = ReadStreamCount(stream, 1);
    char name[32] = {};
    if (size >= sizeof(name))
    {
        SkipStreamBytes(stream, size);
        return;
    }
    ReadStreamBytes(stream, size, name);
    for (u32 variant = 0; variant < kVariantCount; ++variant)
    {
        if (!stream.HasFailed() && std::strcmp(name, kVariants[variant].mName) == 0)
        {
            sStore.Add(key, variant);
        }
    }
}

bool ReadMaterialShaders(const Resource &resource, Stream &stream)
{
    if (resource.mVersion > kShadersVersion)
    {
        return false;
    }
    const u32 leastSize = resource.mVersion >= 2 ? 12 : 8;
    for (u32 count = ReadStreamCount(stream, leastSize); count > 0; --count) // of another program
    {
        ReadKey(stream, resource.mVersion);
        SkipStreamBytes(stream, ReadStreamCount(stream, 1));
    }
    for (u32 count = resource.mVersion >= 1 ? ReadStreamCount(stream, leastSize) : 0; count > 0; --count)
    {
        ReadShader(stream, resource.mVersion);
    }
    return !stream.HasFailed();
}

void WriteMaterialShaders(Stream &stream, Span<const KeyedShader> shaders)
{
    const u32 body = BeginResource(stream, {.mKind = ResourceKind::World, .mType = 14, .mVersion = kShadersVersion});
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, shaders.mCount);
    for (const KeyedShader &shader : shaders)
    {
        WriteStreamBytes(stream, sizeof(shader.mKey), &shader.mKey);
        const auto length = static_cast<u32>(std::strlen(shader.mVariant));
        WriteStreamU32(stream, length);
        WriteStreamBytes(stream, length, shader.mVariant);
    }
    EndResource(stream, body);
}
}
