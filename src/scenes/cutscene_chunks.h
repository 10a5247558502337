#pragma once

// In its level's file a scene is a row of chunks: itself ("CUTS"); each of its characters and cameras ("CTAC"), with
// its tracks ("CTTR") and the things that it carries ("CTAT"); then all events ("CTEV"). Each belongs to the last one
// before it.

namespace Kovra
{
class CutsceneObject;
class Stream;

void WriteCutscene(Stream &file, const CutsceneObject &scene);

void RegisterCutsceneChunks();
/// Call when the scene that is being read is about to be deleted.
void ForgetSceneThatIsRead();
}
