#pragma once

#include "data/fort/fort_plan.h"

namespace Kovra
{
class Stream;
class WorldMesh;
struct EventLinkSet;

/// Graves of the garrison's dead, who rise in the last attack. They lie in pairs: at the stone stairs, and in the
/// corners of two ruins.
inline constexpr Vector3 kGraves[] = {At(-12.3f, -2.4f, 0),
                                      At(-12.3f, -0.8f, 0),
                                      At(-8.3f, -5.1f, 0),
                                      At(-6.8f, -5.1f, 0),
                                      At(7.3f, 5, 0),
                                      At(8.8f, 5, 0)};

void AddGraves(WorldMesh &mesh);
/// Writes the earth that they throw up.
void WriteGraves(Stream &file);

/// Stirs the earth of a grave briefly. delay: seconds.
void AddStirring(EventLinkSet &links, u32 grave, f32 delay = 0);
void AddStirringOfAll(EventLinkSet &links);
}
