#include "scenes/cutscene_registry.h"

#include "core/console/registry.h"
#include "core/containers/deferred_tree_map.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "entity/messages/system_messages.h"
#include "frontend/screens/pause_menu.h"
#include "game/cameras/view_driver.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/player/player_object.h"
#include "gui/draw2d/button_glyphs.h"
#include "gui/draw2d/captions.h"
#include "gui/draw2d/screen_bars.h"
#include "play/subtitle.h"
#include "render/core/passes.h"
#include "render/materials/stencil_marks.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "scenes/cutscene.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/films/fullscreen_movie.h"

#include <algorithm>

namespace Kovra
{
bool gAreCutscenesSkipped = false;

static DeferredTreeMap<CutsceneObject *> sScenes;
static u32 sCameraScenes; // that play now
static u32 sDeadPlayers;  // when the last frame of a scene ended

bool AddCutscene(CutsceneObject *scene)
{
    return sScenes.InsertDeferredTreeEntry(HashName(scene->mName.GetText()), scene) != nullptr;
}

CutsceneObject *FindCutscene(NameHash name)
{
    CutsceneObject **scene = sScenes.FindKeyInTreeChain(name);
    return scene ? *scene : nullptr;
}

bool IsCutscenePlaying()
{
    return sCameraScenes > 0;
}

bool HasCutsceneView()
{
    for (auto &entry : sScenes)
    {
        if (entry.mValue->IsPlaying() && entry.mValue->TakesView())
        {
            return true;
        }
    }
    return false;
}

void SkipAllCutscenes()
{
    // One that begins because another ends is to be seen.
    DynamicArray<CutsceneObject *> playing;
    for (auto &entry : sScenes)
    {
        if (entry.mValue->IsPlaying() && entry.mValue->HoldsCamera())
        {
            playing.GrowAndAppend(entry.mValue);
        }
    }
    for (CutsceneObject *scene : playing)
    {
        scene->Skip();
    }
}

void StopAllCutscenes()
{
    for (auto &entry : sScenes)
    {
        entry.mValue->Stop();
    }
}

void DestroyAllCutscenes()
{
    StopAllCutscenes();
    ForgetSceneThatIsRead();
    sScenes.VisitDeferredTreeMap(DestroyObjectVisitor<CutsceneObject>);
    sScenes.ClearDeferredTreeMap();
}

void TellOthersToSkip()
{
    if (EntityMessage *message = CreateEntityMessage(MessageId::SkipCutscenes))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = GetLocalPlayerEntityId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void SkipCutscenesEverywhere()
{
    TellOthersToSkip(); // first: what follows from the scene's end comes to them after this
    SkipAllCutscenes();
}

/// Called when another player skips. If a film is playing, it covers the scenes, so only the film ends.
static bool OnSkipCutscenes(const EntityMessage &)
{
    IsFullscreenMoviePlaying() ? FinishFullscreenMovie() : SkipAllCutscenes();
    return true;
}

// Each frame

static u32 CountDeadPlayers()
{
    u32 count = 0;
    for (const ActorClient *character : GetActorClients())
    {
        count += character->GetPlayerId() != kNoEntity && !character->IsAlive();
    }
    return count;
}

/// Hides the players' characters while a scene has the camera, also of those who join meanwhile. The scene has its own
/// figures for them.
static void ShowPlayers(bool areShown)
{
    static bool sAreHidden = false;
    if (areShown && !sAreHidden)
    {
        return;
    }
    sAreHidden = !areShown;
    for (ActorClient *character : GetActorClients())
    {
        if (character->GetPlayerId() != kNoEntity)
        {
            character->SetHiddenBit2(!areShown);
        }
    }
}

/// Shows or hides the players in the same frame. Otherwise they would be missing from the first picture after the
/// scene.
void CountCameraCutscene(i32 change)
{
    sCameraScenes += static_cast<u32>(change);
    ShowPlayers(!HasCutsceneView());
}

void UpdateActiveCutscenes()
{
    if (IsCutscenePlaying())
    {
        // Only here: guests may hear of a death later. His friends wait for what still has to happen.
        const bool hasOneDied = RunsEntities() && CountDeadPlayers() > sDeadPlayers;
        const PlayerObject *player = GetLocalPlayer();
        if (hasOneDied || (player && !IsGamePaused() && player->mController.IsSkipPressed()))
        {
            SkipCutscenesEverywhere();
        }
    }
    for (auto &entry : sScenes)
    {
        if (entry.mValue->mIsUpdatedByRegistry)
        {
            entry.mValue->Update(gFrameTimer.mScaledFrameTime);
        }
    }
    sDeadPlayers = IsCutscenePlaying() ? sDeadPlayers : CountDeadPlayers();
    ShowPlayers(!HasCutsceneView());
}

// Passes

template <class Function>
static void VisitPlaying(Function &&function)
{
    if (sScenes.IsEmpty())
    {
        return;
    }
    for (auto &entry : sScenes)
    {
        if (entry.mValue->IsPlaying())
        {
            function(*entry.mValue);
        }
    }
}

static void SubmitPeople()
{
    VisitPlaying([](CutsceneObject &scene) { scene.SubmitForDrawing(); });
}

static void AddShadows()
{
    VisitPlaying([](CutsceneObject &scene) { scene.AddShadows(); });
}

/// Shows the key that skips the scene, for a few seconds. time: seconds since the camera has left the player.
static void DrawSkipHint(f32 time)
{
    constexpr f32 kHintStart = 0.5f, kHintEnd = 5, kFadeRate = 2;
    const f32 alpha = std::min({kFadeRate * (time - kHintStart), kFadeRate * (kHintEnd - time), 0.7f});
    const char16_t *hint = FindText(HashName(Names::kMenuTexts), HashName("Scene.Skip"));
    const PlayerObject *player = GetLocalPlayer();
    if (alpha > 0 && hint && player)
    {
        // Scenes can be skipped even if the game's controls have no key for this action.
        const ActionMap *gameControls = SetButtonControls(&player->mController.GetCurrentMap());
        DrawCornerHint(hint, alpha);
        SetButtonControls(gameControls);
    }
}

/// Most bullet cameras are over before anybody wants to skip them.
static void DrawBulletCamHint()
{
    constexpr f32 kPatience = 1; // seconds
    static f32 sTime;
    const PlayerObject *player = IsBulletCamActive() ? GetLocalPlayer() : nullptr;
    const bool isOwn = player && player->mBulletCam.GetShooter() == player->GetControlledEntity();
    sTime = isOwn ? sTime + gFrameTimer.mFrameTime : 0;
    DrawSkipHint(sTime - kPatience);
}

/// Draws the black bars, the subtitles and the hints about skipping.
static void DrawOverlay()
{
    DrawBulletCamHint();
    const bool hasView = HasCutsceneView();
    if (hasView)
    {
        DrawLetterbox();
    }
    VisitPlaying([](CutsceneObject &scene) { scene.DrawCaption(); });
    if (!hasView)
    {
        return;
    }
    DrawBottomMessage(GetSubtitle(), 1);
    VisitPlaying([](CutsceneObject &scene) { DrawSkipHint(scene.GetTime()); });
}

static void EnterPasses()
{
    constexpr u32 kPeople = HashName("CutscenePeople"), kShadows = HashName("CutsceneShadows");
    constexpr u32 kOverlay = HashName("CutsceneOverlay");
    InsertRenderPassBefore(kPassSortDrawList, kPeople, SubmitPeople);
    InsertRenderPassAfter(kPassLightCulling, kShadows, AddShadows);
    InsertRenderPassAfter(kPassFrontEndHook, kOverlay, DrawOverlay);
}

void StartCutscenes()
{
    EnterPasses();
    gAreCutscenesSkipped = false;
    gLogicHooks.mIsCutscenePlaying = IsCutscenePlaying;
    gIsCutscenePlaying = IsCutscenePlaying;
    gHasCutsceneView = HasCutsceneView;
    SetEngineMessageHandler(MessageId::SkipCutscenes, OnSkipCutscenes);
    RegisterBoolVariable(u"Core.SkipCutscenes", &gAreCutscenesSkipped);
    RegisterCutsceneChunks();
}
}
