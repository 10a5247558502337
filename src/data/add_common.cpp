#include "data/data_set.h"

#include "core/text/name_hash.h"
#include "render/materials/material_file.h"
#include "render/materials/material_shaders.h"
#include "render/screen/tone_mapping.h"
#include "render/core/view.h"
#include "resources/chunks/chunk_file_writer.h"

namespace Kovra
{
/// What every level needs.
void AddCommon(DataSet &data)
{
    ChunkFileWriter &file = data.File("Misc\\Common.asr");
    MaterialRecord plain;
    plain.mHash = kDefaultMaterial;
    plain.mAlbedoModifier = {0.5f, 0.5f, 0.5f};
    WritePlainMaterials(file, {&plain, 1});
    constexpr KeyedShader kShaders[] = {{0, "Plain"}, {kShaderKeyModel, "Relief"}};
    WriteMaterialShaders(file, kShaders);

    data.AddBlueprint("damagetype", {HashName("Base")});
}
}
