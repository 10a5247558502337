#include "effects/data/effect_stores.h"

#include "core/streams/primitives.h"
#include "effects/data/effect_template.h"
#include "effects/data/emitter_template.h"
#include "effects/data/particle_template.h"
#include "effects/data/trail_template.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

namespace Kovra
{
static LoadSetStore<EffectTemplate> sEffects(512);
static LoadSetStore<EmitterTemplate> sEmitters(1024);
static LoadSetStore<ParticleTemplate> sParticles(1024);
static LoadSetStore<TrailTemplate> sTrails(64);

const EffectTemplate *FindEffectTemplate(NameHash name)
{
    return sEffects.FindStoreEntry(name);
}
const EmitterTemplate *FindEmitterTemplate(NameHash name)
{
    return sEmitters.FindStoreEntry(name);
}
const ParticleTemplate *FindParticleTemplate(NameHash name)
{
    return sParticles.FindStoreEntry(name);
}
const TrailTemplate *FindTrailTemplate(NameHash name)
{
    return sTrails.FindStoreEntry(name);
}

/// The name that the chunk's header gives as a hash comes first.
template <class Template>
static Template *ReadTemplate(const ChunkHeader &header, Stream &stream,
                              bool (*read)(Template &record, Stream &stream, u32 version))
{
    ReadStreamString(stream, nullptr, 0);
    Template *record = new (std::nothrow) Template;
    if (record && !read(*record, stream, header.mVersion))
    {
        delete record;
        record = nullptr;
    }
    return record;
}

template <class Template>
static bool ReadOnce(LoadSetStore<Template> &store, const ChunkHeader &header, Stream &stream,
                     bool (*read)(Template &record, Stream &stream, u32 version))
{
    if (store.ShareStoreEntry(header.mMore[0]))
    {
        return SkipChunk(stream);
    }
    Template *record = ReadTemplate(header, stream, read);
    return record && store.InsertStoreEntry(header.mMore[0], record);
}

/// An effect that already exists only takes the texture, which may not have been loaded before.
template <class Template>
static bool ReadWithTexture(LoadSetStore<Template> &store, const ChunkHeader &header, Stream &stream,
                            bool (*read)(Template &record, Stream &stream, u32 version))
{
    Template *record = ReadTemplate(header, stream, read);
    if (!record)
    {
        return false;
    }
    if (Template *known = store.ShareStoreEntry(header.mMore[0]))
    {
        __atomic_store_n(&known->mTexture.mTexture, record->mTexture.mTexture, __ATOMIC_RELAXED);
        delete record;
        return true;
    }
    return store.InsertStoreEntry(header.mMore[0], record);
}

static bool ReadEffectChunk(const ChunkHeader &header, Stream &stream)
{
    return ReadOnce(sEffects, header, stream, ReadEffectTemplate);
}

static bool ReadEmitterChunk(const ChunkHeader &header, Stream &stream)
{
    return ReadOnce(sEmitters, header, stream, ReadEmitterTemplate);
}

static bool ReadParticleChunk(const ChunkHeader &header, Stream &stream)
{
    return ReadWithTexture(sParticles, header, stream, ReadParticleTemplate);
}

static bool ReadTrailChunk(const ChunkHeader &header, Stream &stream)
{
    return ReadWithTexture(sTrails, header, stream, ReadTrailTemplate);
}

void StartEffectStores()
{
    SetChunkReader(ChunkCode("FXET"), ReadEffectChunk);
    SetChunkReader(ChunkCode("FXST"), ReadEmitterChunk);
    SetChunkReader(ChunkCode("FXTT"), ReadTrailChunk);
    SetChunkReader(ChunkCode("FXPT"), ReadParticleChunk);
}

void ClearEffectStores()
{
    sEffects.ClearStore();
    sEmitters.ClearStore();
    sParticles.ClearStore();
    sTrails.ClearStore();
}
}
