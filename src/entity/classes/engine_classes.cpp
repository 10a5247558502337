#include "entity/core/entity_class.h"

namespace Kovra
{
// Their records. The list below has two more, of which there are only the forms of the game.
#define X(record) extern const EntityClass record;
#include "entity/classes/built_classes.inc"
#undef X

static const EntityClass *const kBuiltClasses[] = {
#define X(record) &record,
#include "entity/classes/built_classes.inc"
#undef X
    nullptr};

// The engine's entity classes. The game has forms of its own for some (game/objects/game_classes.cpp), which win.
static constexpr EntityClassRow kEngineClasses[] = {
    {6, "KovraEntityClass_FlowGraphBlock"},
    {80, "KovraEntityClass_GS2Node"},
    {81, "KovraEntityClass_GS2Spline"},
    {82, "KovraEntityClass_GS2Attractor"},
    {89, "KovraEntityClass_SpawnController"},
    {90, "KovraEntityClass_SpawnPoint"},
    {42, "KovraEntityClass_TimelineTrigger"},
    {11, "KovraEntityClass_SplitterBlock"},
    {13, "KovraEntityClass_CountedTrigger"},
    {14, "KovraEntityClass_SoundController"},
    {34, "KovraEntityClass_Template"},
    {35, "KovraEntityClass_LookAtTrigger"},
    {33, "KovraEntityClass_PFX_Effect"},
    {38, "KovraEntityClass_LogicTrigger"},
    {41, "KovraEntityClass_StartPoint"},
    {52, "KovraEntityClass_ProxyTrigger"},
    {96, "KovraEntityClass_ProxyVolume"},
    {53, "KovraEntityClass_Node"},
    {54, "KovraEntityClass_OrientedNode"},
    {59, "KovraEntityClass_Spline"},
    {63, "KovraEntityClass_LiftNode"},
    {64, "KovraEntityClass_LiftSpline"},
    {56, "KovraEntityClass_CoverpointNode"},
    {57, "KovraEntityClass_GuardZone"},
    {72, "KovraEntityClass_ForceField_Conveyor"},
    {76, "KovraEntityClass_StreamingBackgroundSoundController"},
    {77, "KovraEntityClass_WaypointBlockerVolume"},
    {79, "KovraEntityClass_Objective"},
    {9, "KovraEntityClass_ObjectiveMarker"},
    {87, "KovraEntityClass_EffectVolume"},
    {1, "KovraEntityClass_TimeTrigger"},
    {3, "KovraEntityClass_CutsceneController"},
    {28, "KovraEntityClass_FMVTrigger"},
    {36, "KovraEntityClass_ClockTrigger"},
    {43, "KovraEntityClass_EnvTextureAnimControl"},
    {2, "KovraEntityClass_PhysicalObject"},
    {94, "KovraEntityClass_OneBodyPhysicsConstraint"},
    {95, "KovraEntityClass_TwoBodyPhysicsConstraint"},
    {85, "KovraEntityClass_DialogueController"},
    {93, "KovraEntityClass_DialogueGraph"},
    {65, "KovraEntityClass_Affector"},
    {66, "KovraEntityClass_Affector_Wind"},
    {71, "KovraEntityClass_DynamicLight"},
    {75, "KovraEntityClass_LightShaft"},
    {15, "KovraEntityClass_AnimPreviewObject"},
    {68, "KovraEntityClass_Teleporter"},
    {69, "KovraEntityClass_TeleportDestination"},
    {73, "KovraEntityClass_AttractorController"},
    {74, "KovraEntityClass_ConsoleVar"},
    {83, "KovraEntityClass_Container"},
    {84, "KovraEntityClass_DynamicMusicTrigger"},
    {86, "KovraEntityClass_FMVController"},
    {88, "KovraEntityClass_FMVSpeaker"},
    {97, "KovraEntityClass_ActionTrigger"},
};

void RegisterEngineEntityClasses()
{
    RegisterEntityClasses(kEngineClasses, {kBuiltClasses, sizeof(kBuiltClasses) / sizeof(kBuiltClasses[0]) - 1});
}
}
