#include "entity/core/entity_class.h"

namespace Kovra
{
// Their records.
#define X(record) extern const EntityClass record;
#include "game/objects/built_classes.inc"
#undef X

static const EntityClass *const kBuiltClasses[] = {
#define X(record) &record,
#include "game/objects/built_classes.inc"
#undef X
    nullptr};

// The game's entity classes, and those of the engine that it has forms of its own for. They are registered first and so
// win.
static constexpr EntityClassRow kGameClasses[] = {
    {2, "KovraEntityClass_PhysicalObject"},
    {7, "KovraEntityClass_PhysicsObject"},
    {9, "KovraEntityClass_ObjectiveMarker"},
    {21, "KovraEntityClass_Lift"},
    {32, "KovraEntityClass_MultiDamageVolume"},
    {51, "KovraEntityClass_CameraVolume"},
    {78, "KovraEntityClass_VolumeTrigger"},
    {80, "DRAVIK2_ENTITYCLASS_GS2NODE"},
    {82, "DRAVIK2_ENTITYCLASS_GS2ATTRACTOR"},
    {89, "KovraEntityClass_SpawnController"},
    {90, "KovraEntityClass_SpawnPoint"},
    {92, "KovraEntityClass_PickupObject"},
    {0x8001, "DRAVIK2_ENTITYCLASS_ACTOR"},
    {0x8002, "DRAVIK2_ENTITYCLASS_PLAYER"},
    {0x8003, "DRAVIK2_ENTITYCLASS_ORIENTEDNODE"},
    {0x8004, "DRAVIK2_ENTITYCLASS_GUARDZONE"},
    {0x8005, "DRAVIK2_ENTITYCLASS_COVERPOINTNODE"},
    {0x8009, "DRAVIK2_ENTITYCLASS_SNIPERPOINT"},
    {0x800a, "DRAVIK2_ENTITYCLASS_PLAYERINFO"},
    {0x800b, "DRAVIK2_ENTITYCLASS_GENERICPROJECTILE"},
    {0x800c, "DRAVIK2_ENTITYCLASS_VIEWPOINT"},
    {0x800d, "DRAVIK2_ENTITYCLASS_TRAP"},
    {0x800e, "DRAVIK2_ENTITYCLASS_ANCHORPOINT"},
    {0x800f, "DRAVIK2_ENTITYCLASS_TACTICALNODE"},
    {0x8010, "DRAVIK2_ENTITYCLASS_SQUAD_INFANTRY"},
    {0x8011, "DRAVIK2_ENTITYCLASS_GHOSTIMAGE"},
    {0x8012, "DRAVIK2_ENTITYCLASS_AFFECTOR_WIND"},
    {0x8014, "DRAVIK2_ENTITYCLASS_SOUNDMASKER"},
    {0x8015, "DRAVIK2_ENTITYCLASS_TRIPMINE"},
    {0x8016, "DRAVIK2_ENTITYCLASS_TRUCK"},
    {0x8017, "DRAVIK2_ENTITYCLASS_TANK"},
    {0x8018, "DRAVIK2_ENTITYCLASS_TURRET"},
    {0x8019, "DRAVIK2_ENTITYCLASS_STATE_TRIGGER"},
    {0x801a, "DRAVIK2_ENTITYCLASS_INTERACTION_TRIGGER"},
    {0x801b, "DRAVIK2_ENTITYCLASS_MARKUPVOLUME"},
    {0x801c, "DRAVIK2_ENTITYCLASS_SHOOTAT"},
    {0x801d, "DRAVIK2_ENTITYCLASS_PASSENGERCAR"},
    {0x801e, "DRAVIK2_ENTITYCLASS_ARMOUREDCAR"},
    {0x801f, "DRAVIK2_ENTITYCLASS_AMMOMARKER"},
    {0x8020, "DRAVIK2_ENTITYCLASS_SEARCH_TRIGGER"},
    {0x8021, "DRAVIK2_ENTITYCLASS_AIRLOCK"},
    {0x8022, "DRAVIK2_ENTITYCLASS_SUDDEN_DEATH"},
    {0x8023, "DRAVIK2_ENTITYCLASS_CONTROLLEDZONE"},
    {0x8024, "DRAVIK2_ENTITYCLASS_PLAYER_COUNT_TRIGGER"},
};

void RegisterGameEntityClasses()
{
    RegisterEntityClasses(kGameClasses, {kBuiltClasses, sizeof(kBuiltClasses) / sizeof(kBuiltClasses[0]) - 1});
}
}
