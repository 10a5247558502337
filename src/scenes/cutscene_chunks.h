#pragma once

// A scene stands in its level's file as a row of chunks: itself ("CUTS"); each of its people and cameras ("CTAC"), with
// his tracks ("CTTR") and what he carries ("CTAT"); then all events ("CTEV"). Each belongs to the last one before it.

namespace Kovra
{
class CutsceneObject;
class Stream;

void WriteCutscene(Stream &file, const CutsceneObject &scene);

void RegisterCutsceneChunks();
/// It is about to go.
void ForgetSceneThatIsRead();
}
