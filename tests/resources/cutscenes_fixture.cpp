/*
 * Provides a small cutscene as test data for the chunk readers of cutscenes. WriteScene builds the
 * scene in memory and writes it out as chunks, and Fixture_Cutscenes hands it over together with
 * the functions that enter the readers and destroy what was loaded.
 */
#include "resources/chunks/chunk_file_writer.h"
#include "scenes/camera_events.h"
#include "scenes/character_events.h"
#include "scenes/cutscene_character.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/cutscene_registry.h"
#include "scenes/screen_events.h"
#include "scenes/track_items.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void AddWay(CutsceneSceneObject &object)
{
    // Two keys make a real movement over 2 seconds. PrepareTrack comes last, when the track has
    // all its keys.
    CutsceneTrack *track = object.mTracks.Add();
    track->mKeys.GrowAndAppend({.mPosition = {0, 0, 0}, .mTime = 0});
    track->mKeys.GrowAndAppend({.mPosition = {1, 0, 2}, .mTime = 2});
    PrepareTrack(*track);
}

static void WriteScene(ChunkFileWriter &file)
{
    CutsceneObject scene("Scene");
    scene.mDuration = 3;
    AddWay(scene.AddObject<CutsceneCamera>("Camera"));
    auto &person = scene.AddObject<CutsceneCharacter>("Person");
    person.mModels[0] = scene.mModels.Add("soldier");
    person.AddItem<ModelItem>("RightHand").mModels[0] = scene.mModels.Add("rifle");
    // Follows the camera by its name, so the text has to match the object added above.
    person.AddItem<FollowerItem>("LeftHand").mFollowerName.AssignText("Camera");
    AddWay(person);
    // The events start at 0, 1 and 2, within the scene's duration of 3. This one finds its
    // character by name.
    scene.AddEvent<PlayAnimationEvent>(0, "Person").mClip = scene.mClips.Add("soldier_idle");
    scene.AddEvent<PlayDialogueEvent>(1).mLine = 1;
    scene.AddEvent<FadeScreenEvent>(2);
    WriteCutscene(file, scene);
}

ReaderFixture Fixture_Cutscenes()
{
    return {RegisterCutsceneChunks, WriteScene, DestroyAllCutscenes};
}
}
