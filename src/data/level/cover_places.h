#pragma once

#include "core/maths/vector.h"

#include <vector>

namespace Kovra
{
class Stream;

/// Where somebody can sit behind a low wall, with his back to it.
struct CoverPlace
{
    EntityId mNode;
    Vector3 mPlace;
    Vector3 mFacing;
};
const std::vector<CoverPlace> &GetCoverPlaces();

/// A node for each of them.
void WriteCoverPlaces(Stream &file);
}
