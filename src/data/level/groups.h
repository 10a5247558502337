#pragma once

#include "core/maths/vector.h"
#include "entity/core/base_entity.h"

#include <vector>

namespace Kovra
{
class GuidanceNode;

/// A character's initial place.
struct Post
{
    Vector3 mPlace;
    Vector3 mLooksAt;
};

/// Enemies of one kind who exist from the start.
struct EnemyGroup
{
    const char *mBlueprint; // see data/characters/add_characters.cpp
    std::vector<Post> mPosts;
    EntityId mSquad = kNoEntity;
    EntityId mWay = kNoEntity;        // the first node of their patrol
    bool mIsThere = true;             // if false, they appear when the group is activated
    const char *mOtherMind = nullptr; // tree of every second one; null: they are all alike
    bool mAppearsUnseen = false;      // only while all players look elsewhere
};

/// Uses this id and one more for each post. events: see SpawnerEvent.
void WriteGroup(Stream &file, EntityId id, const EnemyGroup &group, Span<const EventLinkRef> events = {});

/// Only members of a squad forget a lost target. Two members advance at a time, those farthest back first. reports: see
/// InfantrySquad::Event.
void WriteSquad(Stream &file, EntityId id, Span<const EventLinkRef> reports = {});

// Paths for characters who have forgotten their target: an EnemyGroup's mWay.

/// Makes characters wait at the node. mostWait: seconds; 0: for good.
void WriteStop(Stream &file, GuidanceNode &node, f32 leastWait, f32 mostWait);
/// Writes a walk from node to node.
void WriteWalk(Stream &file, EntityId id, EntityId from, EntityId to, Span<const Vector3> places);
/// Writes the way back to a post from anywhere. Uses three ids.
void WriteWayBack(Stream &file, EntityId id, const Post &post);
}
