#pragma once

// Finds the cheapest path through a small network of entities, such as the nodes along which characters are led. The
// dense graph of the ground has its own search (route_search.h).
//
//     struct Roads
//     {
//         EntityId mGoal;
//         f32 Estimate(EntityId node) const;                                  // metres to the goal, never too much
//         template <class Visit> void VisitNeighbours(const SearchPlace &from, Visit visit) const; // visit(node, cost)
//     };

#include "core/containers/dynamic_array.h"
#include "core/types.h"

#include <algorithm>
#include <new>

namespace Kovra
{
struct SearchPlace
{
    EntityId mNode = kNoEntity;
    f32 mCost = 1e30f; // from the start
    f32 mTotal = 0;    // with the estimate for the rest
    u32 mTurn = 0;     // order in which it was last found; 0: isn't waiting
    const SearchPlace *mBefore = nullptr;
};

/// Finds the path from start to goal, including both. Returns false, with an empty path, if there is none.
template <class Graph>
bool FindGraphPath(const Graph &graph, EntityId start, DynamicArray<EntityId> &outWay)
{
    constexpr u32 kMostPlaces = 4096;
    DynamicArray<SearchPlace *> places; // pointers, as places refer to each other
    const auto findOrAdd = [&](EntityId node) -> SearchPlace *
    {
        for (SearchPlace *place : places)
        {
            if (place->mNode == node)
            {
                return place;
            }
        }
        SearchPlace *place = places.GetCount() < kMostPlaces ? new (std::nothrow) SearchPlace{.mNode = node} : nullptr;
        if (place && !places.GrowAndAppend(place))
        {
            delete place;
            place = nullptr;
        }
        return place;
    };
    // Among equally good ones, the last one found goes first.
    const auto takeBest = [&]
    {
        SearchPlace *best = nullptr;
        for (SearchPlace *place : places)
        {
            const bool isBetter =
                !best || place->mTotal < best->mTotal || (place->mTotal == best->mTotal && place->mTurn > best->mTurn);
            best = place->mTurn != 0 && isBetter ? place : best;
        }
        return best;
    };
    outWay.TruncateArray(0);
    u32 turn = 1;
    if (SearchPlace *first = findOrAdd(start))
    {
        first->mCost = 0;
        first->mTotal = graph.Estimate(start);
        first->mTurn = turn;
    }
    SearchPlace *place = takeBest();
    while (place && place->mNode != graph.mGoal)
    {
        place->mTurn = 0;
        graph.VisitNeighbours(*place,
                              [&](EntityId node, f32 cost)
                              {
                                  SearchPlace *next = findOrAdd(node);
                                  if (next && place->mCost + cost < next->mCost)
                                  {
                                      next->mCost = place->mCost + cost;
                                      next->mTotal = next->mCost + graph.Estimate(node);
                                      next->mBefore = place;
                                      next->mTurn = ++turn;
                                  }
                              });
        place = takeBest();
    }
    for (const SearchPlace *each = place; each; each = each->mBefore)
    {
        outWay.GrowAndAppend(each->mNode);
    }
    std::reverse(outWay.begin(), outWay.end());
    for (SearchPlace *each : places)
    {
        delete each;
    }
    return !outWay.IsEmpty();
}
}
