#include "resources/chunks/chunk_types.h"

namespace Kovra
{
// Type, size of the header in bytes, whether it is read on the main thread.
static ChunkType sChunkTypes[] = {
    // Blueprints, texts, levels
    {ChunkCode("BLUE"), 16, true}, // blueprints
    {ChunkCode("HTXT"), 20},       // text tables
    {ChunkCode("DLRU"), 16, true},
    {ChunkCode("dlcl"), 16, true}, // level of the menus
    {ChunkCode("mhdr"), 16, true}, // header of a pack's level
    {ChunkCode("FNFO"), 16},       // language file, frame budget
    {ChunkCode("RSFL"), 20},
    // Resources by name
    {ChunkCode("RSCF"), 28}, // texture, sound, geometry, shader or another file, by its kind
    // Textures, fonts, materials
    {ChunkCode("TEXT"), 20}, // texture names of a level
    {ChunkCode("TXFL"), 20}, // texture flags
    {ChunkCode("TXST"), 16}, // texture streaming
    {ChunkCode("TXAN"), 16}, // texture animations
    {ChunkCode("TTXT"), 20}, // texture tiles
    {ChunkCode("FONT"), 16},
    {ChunkCode("FNTK"), 16}, // more of the font before it
    {ChunkCode("MARE"), 16}, // materials
    {ChunkCode("AMRO"), 16}, // material attributes
    // Models and animation
    {ChunkCode("HSKN"), 24},       // skeletons, models
    {ChunkCode("HSKL"), 16},       // model variants
    {ChunkCode("HSBB"), 16},       // bounding boxes of models
    {ChunkCode("HMPT"), 20},       // attachment points
    {ChunkCode("HSND"), 20},       // sounds of models
    {ChunkCode("HANM"), 16},       // animation clips
    {ChunkCode("HCAN"), 16},       // camera animations
    {ChunkCode("AXAT"), 16},       // animation templates
    {ChunkCode("QCCA"), 16},       // tag queries
    {ChunkCode("QCHA"), 16},       // tag queries
    {ChunkCode("CPAN"), 16},       // value selectors
    {ChunkCode("IKTM"), 16},       // bone chains
    {ChunkCode("FAAN"), 16, true}, // facial animations
    {ChunkCode("FACE"), 16},       // faces
    {ChunkCode("pasd"), 16},       // pose grid, older navigation data
    {ChunkCode("RAGD"), 16},       // ragdolls
    // Cutscenes
    {ChunkCode("CUTS"), 36, true},
    {ChunkCode("CTAC"), 24, true}, // actors
    {ChunkCode("CTAT"), 20, true}, // items of tracks
    {ChunkCode("CTEV"), 24, true}, // events
    {ChunkCode("CTTR"), 16, true}, // tracks
    {ChunkCode("SUBT"), 16},       // subtitles
    // World
    {ChunkCode("INST"), 16},       // world geometry
    {ChunkCode("PHEN"), 16},       // static collision
    {ChunkCode("OCMH"), 16, true}, // occluders
    {ChunkCode("SKYS"), 28, true}, // sky
    {ChunkCode("SKYB"), 28, true}, // sky, older form
    {ChunkCode("FOG "), 16, true},
    {ChunkCode("WTHR"), 16, true}, // weather
    {ChunkCode("VTEX"), 16},       // volume textures
    {ChunkCode("CRNA"), 20, true}, // coronas without lamps
    {ChunkCode("DCAL"), 16, true}, // decals
    {ChunkCode("GISN"), 20, true}, // light probes
    {ChunkCode("LMPL"), 16, true}, // what lamps that can go out add to the baked light
    {ChunkCode("EMOD"), 20, true}, // sets of stop points
    {ChunkCode("STPS"), 64, true}, // one stop point
    {ChunkCode("AFSO"), 16},       // key tables
    {ChunkCode("REND"), 16},
    {ChunkCode("FSX2"), 16}, // full-screen effect layers
    // Entities and game
    {ChunkCode("ENTI"), 24, true}, // one entity
    {ChunkCode("ENTT"), 32},
    {ChunkCode("SMSG"), 20, true}, // link sets of events
    {ChunkCode("SDPH"), 16, true}, // world objects
    {ChunkCode("CONA"), 16, true}, // object templates
    {ChunkCode("ATRT"), 16, true}, // point registry
    // AI
    {ChunkCode("NAV1"), 24, true}, // navigation graph
    {ChunkCode("AXBT"), 16},       // behaviour trees
    {ChunkCode("AXBB"), 16},       // variable sets of behaviour trees
    // Effects
    {ChunkCode("FXET"), 20}, // emitters
    {ChunkCode("FXPT"), 20}, // particles
    {ChunkCode("FXST"), 20},
    {ChunkCode("FXTT"), 20}, // effects
    // GUI
    {ChunkCode("UIMP"), 16, true}, // pages
    {ChunkCode("UIAN"), 16, true}, // animations
    {ChunkCode("UIAU"), 16, true}, // sounds
    {ChunkCode("UITP"), 16, true},
    // Audio
    {ChunkCode("SDSM"), 16},       // samples
    {ChunkCode("SDEV"), 16},       // events
    {ChunkCode("SDMX"), 16, true}, // mixer
    {ChunkCode("SDMA"), 16},       // aliases
    {ChunkCode("SDGS"), 16},
    {ChunkCode("SBSN"), 24, true}, // ambient zones
    {ChunkCode("ASTS"), 16},       // sound banks
    {ChunkCode("ADSP"), 16},       // effect chains
    {ChunkCode("RVBP"), 16},       // reverb presets
    {ChunkCode("RVBV"), 16, true}, // reverb volumes
    {ChunkCode("DYMU"), 16, true}, // music
    {ChunkCode("DYMC"), 16, true}, // music
    {ChunkCode("META"), 16},       // tag relations
    {ChunkCode("DLET"), 16},       // dialogue
    {ChunkCode("DLEV"), 16},       // dialogue
    {ChunkCode("DLLN"), 16},       // dialogue
    {ChunkCode("DLLT"), 16},       // dialogue
    // Never read
    {ChunkCode("ATBL"), 24},
    {ChunkCode("ENGU"), 16},
    {ChunkCode("LBAB"), 16},
    {ChunkCode("LITE"), 16},
    {ChunkCode("LSCL"), 16},
    {ChunkCode("LTXT"), 20},
    {ChunkCode("LVIS"), 16},
    {ChunkCode("MLIN"), 16},
    {ChunkCode("MRVB"), 16},
    {ChunkCode("MSHC"), 16},
    {ChunkCode("PTXT"), 24},
    {ChunkCode("VISI"), 16},
};

static ChunkType sStateChunkTypes[] = {
    {ChunkCode("ENTI"), 24}, // one entity
    {ChunkCode("SMGM"), 16}, // messages on their way
    {ChunkCode("ATIG"), 16}, // point registry
    {ChunkCode("SBIG"), 16}, // ambient zones
    {ChunkCode("SMXG"), 16}, // mixer
    {ChunkCode("DYMG"), 16}, // music
    {ChunkCode("DLIG"), 16}, // dialogue
    {ChunkCode("cpnf"), 16}, // checkpoint: level, statistics, owner
    {ChunkCode("rwrd"), 16}, // achievements
    {ChunkCode("inpt"), 16}, // player controller
    {ChunkCode("FSXG"), 16}, // full-screen effects
};

Span<ChunkType> GetChunkTypes()
{
    return sChunkTypes;
}

Span<ChunkType> GetStateChunkTypes()
{
    return sStateChunkTypes;
}
}
