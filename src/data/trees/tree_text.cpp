#include "data/trees/tree_text.h"

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/nodes/best_node.h"
#include "ai/perception/perception_record.h"
#include "ai/squads/squad.h"
#include "core/streams/memory_stream.h"
#include "core/text/name_hash.h"
#include "entity/classes/nodes/node.h"
#include "entity/core/volume_base.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/character_types.h"
#include "game/characters/property_names.h"
#include "game/characters/reference_points.h"
#include "game/objects/sniper_point.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

namespace Kovra
{
namespace
{
/// A type of node with the names of its fields, in the node's own order.
struct NodeForm
{
    const NodeType &mType;
    std::string_view mFields = "";
};
constexpr NodeForm kAimAtPosition{kAimAtPositionNodeType, "at locator angle ends"};
constexpr NodeForm kAttackTarget{kAttackTargetNodeType, "target ends_when_empty ends_with_target second_fire"};
constexpr NodeForm kBodyAnimation{kPlayBodyAnimationNodeType, "uses_place group reuses_place animation"};
constexpr NodeForm kClearLine{
    kClearLineNodeType, "from from_locator to to_locator target range ignored ray_flags ray_mask back_faces what"};
constexpr NodeForm kCompare{kCompareNodeType, "left is right"};
constexpr NodeForm kCooldown{kCooldownNodeType, "time after_success after_failure after_stop"};
constexpr NodeForm kCoverSequence{kCoverSequenceNodeType, "enter leave wait rise return fire cover"};
constexpr NodeForm kDistance{kDistanceNodeType,
                             "from upright is inner_radius inner_height outer_radius outer_height to"};
constexpr NodeForm kFollow{kFollowObjectNodeType, "target near far warp_period warp_distance"};
constexpr NodeForm kHealth{kHealthNodeType, "is low high"};
constexpr NodeForm kMoveTo{kMoveToPositionNodeType, "to least_scatter most_scatter arrival"};
/// Values that are written when the child starts, stops, succeeds or fails.
constexpr NodeForm kPhases{kPhaseAssignNodeType,
                           "count start start_value stop stop_value success success_value failure failure_value"};
constexpr NodeForm kPlayMove{kPlayMoveNodeType, "move place rotation clip"};
constexpr NodeForm kPlaySuicide{kPlayMoveNodeType, "move towards clip"};
constexpr NodeForm kRepeat{kRepeatNodeType, "until stops_on count time"};
constexpr NodeForm kSideStep{kSideStepNodeType, "from step free away_first"};
constexpr NodeForm kSpawnGroup{kSpawnGroupNodeType,
                               "waits appends inner_from inner_to outer_from outer_to one two three four"};
constexpr NodeForm kTacticalMove{kTacticalMoveNodeType, "from target flanks"};
constexpr NodeForm kUseGuidance{kUseGuidanceNodeNodeType, "node is_led is_put_there"};

struct Word
{
    std::string_view mName;
    NodeForm mNode;
    /// "field:value" for fields that differ from the defaults. "$" takes the next value after the word.
    const char *mFields = "";
    CompositeMode mMode = CompositeMode::FirstFailure;
    /// Makes the query of a search. The value after the word is the search's radius in metres.
    NodeQuery (*mMakeQuery)() = nullptr;
};

/// A word for a field's value, besides numbers and names.
struct Choice
{
    std::string_view mName;
    u32 mValue;
    NameHash mType = 0;
};
constexpr Choice kChoices[] = {
    {"no", 0},
    {"yes", 1},
    // For distances and health.
    {"below", 0},
    {"between", 1},
    {"above", 2},
    // For comparisons.
    {"somebody", 1},
    {"nobody", 2},
    {"true", 3},
    {"false", 4},
    {"equal", 7},
    // For lines of sight: what can block them.
    {"walls", 0},
    // For repetitions: their limit, and what ends them.
    {"count", 0},
    {"a_failure", 0},
    {"eyes", BoneName::kEyes},
    {"calm", u32(Awareness::Calm)},
    {"fighting", u32(Awareness::Fighting)},
    {"crouches", u32(Posture::Crouch), PropertyType::kPosture},
    {"stands", u32(Posture::Stand), PropertyType::kPosture},
    {"away", u32(SquadRole::Away), kSquadRoleType},
    {"open", u32(SquadRole::Open), kSquadRoleType},
    {"rear", u32(SquadRole::Rear), kSquadRoleType},
    {"dead", SeenKind::kDead, PropertyType::kSeenKind},
};

// Values that an agent can refer to, as paths of properties that start at the agent itself.
struct Reference
{
    std::string_view mName;
    NameHash mPath[2];
};
constexpr Reference kReferences[] = {
    {"self", {}},
    {"here", {PositionProperty}},
    {"target", {MindProperty::kTarget}},
    {"target_place", {MindProperty::kTarget, PositionProperty}},
    {"place", {MindProperty::kBelievedPlace}}, // where it believes the target to be
    {"seen_kind", {MindProperty::kSeenKind}},  // what it sees there
    {"awareness", {MindProperty::kAwareness}},
    {"cover", {MindProperty::kChosenCover}}, // the cover point that it has chosen
    {"cover_place", {MindProperty::kChosenCover, PositionProperty}},
    {"cover_rotation", {MindProperty::kChosenCover, RotationProperty}}, // of somebody in that cover
    {"order", {MindProperty::kRole}},                                   // what its squad wants it to do
    {"doing", {MindProperty::kRoleNow}},                                // the part of the order that it is carrying out
    {"way", {CharacterProperty::kGuidanceNode}},                        // first node of the route that it is led along
    {"flank_place", {MindProperty::kNextFlankNode, PositionProperty}},  // next node on its way around the target
    {"cover_used", {MindProperty::kChosenCover, Node::kInUseProperty}},
    {"helps", {MindProperty::kHelps}}, // a squad member is down, and it should help him
    {"partner_side", {MindProperty::kPlaceBesidePartner}},
    {"posture", {CharacterProperty::kPosture}},
    {"post", {MindProperty::kSniperPoint}}, // its sniper point
    {"post_place", {MindProperty::kSniperPoint, PositionProperty}},
    {"post_used", {MindProperty::kSniperPoint, Node::kInUseProperty}},
    {"comrade", {MindProperty::kSniperPoint}}, // stored in place of a sniper point, so no tree can have both
    {"comrade_place", {MindProperty::kSniperPoint, PositionProperty}},
    {"way_place", {CharacterProperty::kGuidanceNode, PositionProperty}}, // position of its route's first node
};

NodeParameter MakeReference(const Reference &reference)
{
    NodeParameter parameter(ParameterMode::Self);
    parameter.mPath[0] = reference.mPath[0];
    parameter.mPath[1] = reference.mPath[1];
    return parameter;
}

NodeParameter Refer(std::string_view name)
{
    return MakeReference(*std::ranges::find(kReferences, name, &Reference::mName));
}

NodeParameter Number(f32 value)
{
    return NodeParameter(MakeFloatValue(value));
}

/// Finds a place from which the agent can shoot at the target but is covered from it. The place must not be in the
/// opposite direction or too close to the target. Nearer places are better.
NodeQuery MakeCoverQuery()
{
    NodeQuery query;
    query.mCentre = Refer("here");
    query.mResult = Refer("cover");
    const NodeParameter target = Refer("target_place"), here = Refer("here");
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::Covers, .mFlag = true, .mParameters = {target}});
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::Distance, .mParameters = {Number(7), Number(100), target}});
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::Direction,
                                  .mWeight = 0.2f,
                                  .mParameters = {here, here, target, Number(0), Number(110)}});
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::Distance,
                                  .mWord = QueryScorer::NearerIsBetter,
                                  .mParameters = {Number(0), Number(12), here}});
    return query;
}

/// Finds the nearest comrade.
NodeQuery MakeCrowdQuery()
{
    NodeQuery query;
    query.mSource = NodeQuery::kOtherSide;
    query.mCentre = Refer("here");
    query.mResult = Refer("comrade");
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::IsEntity, .mParameters = {Refer("self")}});
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::IsDead});
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::Distance,
                                  .mWord = QueryScorer::NearerIsBetter,
                                  .mParameters = {Number(0), Number(10), Refer("here")}});
    return query;
}

/// Finds the nearest sniper point.
NodeQuery MakePostQuery()
{
    NodeQuery query;
    query.mCentre = Refer("here");
    query.mResult = Refer("post");
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::IsOfClass, .mWord = SniperPoint::kClass});
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::Distance,
                                  .mWord = QueryScorer::NearerIsBetter,
                                  .mParameters = {Number(0), Number(100), Refer("here")}});
    return query;
}

constexpr Word kWords[] = {
    // Control of children.
    {"then", {kSequenceNodeType}},                                    // in order, until one fails
    {"either", {kSequenceNodeType}, "", CompositeMode::FirstSuccess}, // in order, until one succeeds
    {"while", {kParallelNodeType}},                                   // all at once, until the first ends
    {"first", {kPriorityNodeType}},                                   // the first that has something to do
    {"any", {kAnyNodeType}},
    {"all", {kAllNodeType}},
    {"not", {kNotNodeType}},
    {"pace", {kControllerValueNodeType, "pace"}, "pace:$"}, // of walking, 0 to 1
    {"straight", {kRouteSettingsNodeType}},                 // walks without bends over open ground
    {"limit", {kTimeLimitNodeType, "time"}, "time:$"},
    {"rest", kCooldown, "time:$ after_success:yes after_failure:yes"}, // seconds after it has run, however it ended
    {"seldom", kCooldown, "time:$"},                                   // seconds after a success
    {"alert", kPhases, "start:awareness start_value:fighting"},        // better senses from now on
    {"relax", kPhases, "start:awareness start_value:calm stop:awareness stop_value:fighting"}, // while the child runs
    {"calm", kPhases, "start:awareness start_value:calm"},                                     // from now on
    {"succeed", {kSucceedNodeType}},
    {"fail", {kFailNodeType}},

    // Conditions.
    {"alarmed", {kHasThreatNodeType}},
    {"hurt", kHealth, "is:below low:$"}, // health below this percentage
    {"nearer", kDistance, "from:here is:below inner_radius:$ to:target_place"},
    {"between", kDistance, "from:here is:between inner_radius:$ outer_radius:$ to:target_place"},
    {"farther", kDistance, "from:here is:above inner_radius:$ to:target_place"},
    {"away", kDistance, "from:here is:above inner_radius:$ to:place"},   // from the target's supposed place
    {"by", kDistance, "from:here is:below inner_radius:$ to:$"},         // within this distance of a place
    {"elsewhere", kDistance, "from:place is:above inner_radius:$ to:$"}, // the target is that far from a place
    {"knows", {kTargetKnownNodeType, "who whom age"}, "who:self whom:target age:$"}, // noticed within this many seconds
    {"lacks", kCompare, "left:$ is:nobody"},
    {"not_yet", kCompare, "left:$ is:false"},
    {"found_dead", kCompare, "left:seen_kind is:equal right:dead"}, // it has noticed a comrade's body
    {"goes_ahead", kCompare, "left:order is:equal right:rear"},     // its squad wants it to move ahead
    {"has_way", kCompare, "left:way is:somebody"},
    {"is_needed", kCompare, "left:helps is:true"},
    {"open", kClearLine, "from:$ to:target to_locator:eyes what:walls"}, // the target can see a place
    {"find_cover", {kBestNodeConditionNodeType}, "", CompositeMode::FirstFailure, MakeCoverQuery},
    {"crowded", {kBestNodeConditionNodeType}, "", CompositeMode::FirstFailure, MakeCrowdQuery}, // a comrade nearby
    {"find_post", {kBestNodeConditionNodeType}, "", CompositeMode::FirstFailure, MakePostQuery},

    // Actions.
    {"idle", {kIdleNodeType}},
    {"walk", kMoveTo, "to:$"},
    {"gather", kMoveTo, "to:$ most_scatter:$ arrival:1"}, // to a random place within so many metres
    {"follow", kFollow, "target:$ near:$ far:$"},         // target, and the distances to keep
    {"strike", {kMeleeAttackNodeType}},
    {"leap", {kRangedMeleeAttackNodeType, "distance"}, "distance:$"}, // at targets farther away than this
    {"shoulder", {kTakeChargeNodeType}},                              // takes the charge on its back
    // Plays the lighting of the charge for all players to see. The value is what it turns towards.
    {"light", kPlaySuicide, "move:%Dravik2_Move_Suicide towards:$ clip:=undead_suicide"},
    {"explode", {kLightChargeNodeType}}, // once the charge is lit
    {"shoot", kAttackTarget, "target:target"},
    {"shoot_at", kAttackTarget, "target:$"}, // an object; fails once it is destroyed
    {"reload", {kReloadWeaponNodeType}},
    {"throw", {kThrowItemNodeType}},
    {"keep", {kReserveNodeNodeType, "node"}, "node:$"},                               // reserves a node for itself
    {"leave_cover", kPhases, "stop:cover stop_value:@none"},                          // when the child stops
    {"go_ahead", kPhases, "start:doing start_value:rear stop:doing stop_value:open"}, // tells its squad that it does
    {"help", kPhases, "start:doing start_value:away stop:doing stop_value:open"}, // its squad leaves it alone meanwhile
    {"with_partner", {kPartnerNodeType}},
    {"raise", {kHelpUpNodeType}},                                                            // the comrade beside it
    {"kneel", kPhases, "start:posture start_value:crouches stop:posture stop_value:stands"}, // while the child runs
    {"get_up", kPhases, "stop:posture stop_value:stands"},                                   // when the child stops
    {"sidestep", kSideStep, "from:target_place step:2.5 free:2 away_first:no"},
    {"step_back", kSideStep, "from:target_place step:3 free:2 away_first:yes"}, // sideways if there is no room behind
    {"step_away", kSideStep, "from:$ step:1.3 free:1.3 away_first:yes"},
    {"dodge", {kGrenadeReactionNodeType}},                                  // avoids grenades
    {"make_way", {kLeaveZoneNodeType}},                                     // for vehicles
    {"unearth", kBodyAnimation, "uses_place:no animation:%undead.unearth"}, // rises; nothing else moves the body
    {"call", kSpawnGroup, "waits:yes one:$ two:$ three:$ four:$"}, // spawns others beside it, by number of players
    {"watch", kAimAtPosition, "at:$ ends:no"},
    {"patrol", kUseGuidance, "node:way is_led:yes"},
    {"choose", {kSetValueNodeType, "where what"}, "where:$ what:$"}, // stores a value: where, and which
    {"go", {kCompleteNodeType}},                                     // delays the conditions after it
    {"man", {kSetSniperPointNodeType, "point"}, "point:$"},
    {"snipe", {kSniperPointFireNodeType}},
    {"lurk", {kSniperPointNodeType}},
    // Weapons of vehicles: the first gun's heavy weapon, the second gun in bursts, the first gun with both weapons.
    {"drive", {kVehicleMoveNodeType}},
    {"fire_cannon", {kVehicleMainGunNodeType}},
    {"fire_second", {kVehicleSecondGunNodeType}},
    {"fire_turret", {kVehicleTwinGunNodeType}},
    // Moves to the target's flank, from place to place. "on" fails after the last one.
    {"flank", kTacticalMove, "from:here target:target_place flanks:yes"},
    {"on", {kNextTacticalNodeNodeType}},
    {"again", kRepeat, "until:count stops_on:a_failure"}, // until it fails
    // Fights from cover, using the trees with these names.
    {"fight_behind",
     kCoverSequence,
     "enter:%Cover.Enter wait:%Cover.Wait rise:%Cover.Rise return:%Cover.Return fire:%Cover.Fire cover:$"},
    {"move", kPlayMove, "move:$ place:$ rotation:$ clip:$"},
};

using Tokens = std::vector<std::string_view>;

/// Splits the text into words, numbers, braces and "!".
Tokens SplitTokens(std::string_view text)
{
    constexpr std::string_view kSpace = " \n\t,", kMarks = "{}!";
    Tokens tokens;
    for (size_t start = text.find_first_not_of(kSpace); start != text.npos;
         start = text.find_first_not_of(kSpace, start))
    {
        const size_t end = kMarks.find(text[start]) != kMarks.npos ? start + 1 : text.find_first_of(" \n\t,{}!", start);
        tokens.push_back(text.substr(start, end - start));
        start = end;
        if (end == text.npos)
        {
            break;
        }
    }
    return tokens;
}

const Choice *FindChoice(std::string_view name)
{
    const Choice *choice = std::ranges::find(kChoices, name, &Choice::mName);
    return choice != std::end(kChoices) ? choice : nullptr;
}

class ValueSource final : public FieldSource
{
public:
    ValueSource(Tokens values, Span<const NamedPlace> places) : mValues(std::move(values)), mPlaces(places) {}

    void Set(NodeParameter &field) override
    {
        const std::string_view value = Take();
        if (value == "-")
        {
            return;
        }
        for (const Reference &reference : kReferences)
        {
            if (reference.mName == value)
            {
                field = MakeReference(reference);
                return;
            }
        }
        for (const NamedPlace &place : mPlaces)
        {
            if (place.mName == value)
            {
                field = NodeParameter(MakeVector3Value(place.mPlace));
                return;
            }
        }
        field = NodeParameter(ReadValue(value));
    }
    void Set(f32 &field) override { SetNumber(field); }
    void Set(u32 &field) override
    {
        if (mNext < mValues.size() && mValues[mNext][0] == '%')
        {
            field = HashName(std::string(Take().substr(1)).c_str());
            return;
        }
        SetNumber(field);
    }
    void Set(bool &field) override { SetNumber(field); }

    /// Returns whether all values were understood and all of them were used.
    bool IsRight() const { return mIsRight && mNext == mValues.size(); }

private:
    std::string_view Take()
    {
        mIsRight &= mNext < mValues.size();
        return mIsRight ? mValues[mNext++] : "-";
    }
    /// Reads a choice, an entity ("@1"), an asset ("=name"), a blueprint of minds ("&name") or a place ("[1;2;3").
    TypedValue ReadValue(std::string_view value)
    {
        if (value == "yes" || value == "no")
        {
            return MakeBoolValue(value == "yes");
        }
        if (const Choice *choice = FindChoice(value))
        {
            return MakeValue(&TypedValue::AssignEnumValue, EnumValue{choice->mValue, choice->mType});
        }
        const std::string_view rest = value.substr(1);
        switch (value[0])
        {
        case '@':
            return MakeEntityRefValue(rest == "none" ? kNoEntity : EntityId(ReadNumber(rest)), 0);
        case '[':
        {
            const size_t second = rest.find(';') + 1, third = rest.rfind(';') + 1;
            return MakeVector3Value({ReadNumber(rest.substr(0, second - 1)),
                                     ReadNumber(rest.substr(second, third - second - 1)),
                                     ReadNumber(rest.substr(third))});
        }
        case '&':
            return MakeAttributeRefValue(kAiCategory, HashName(std::string(rest).c_str()));
        case '=':
            return MakeValue(&TypedValue::AssignAssetRefValue, AssetRefValue{HashName(std::string(rest).c_str()), 0});
        default:
            return MakeFloatValue(ReadNumber(value));
        }
    }
    f32 ReadNumber(std::string_view value)
    {
        const std::string text(value);
        char *end;
        const f32 number = std::strtof(text.c_str(), &end);
        mIsRight &= *end == 0;
        return number;
    }
    template <class Number>
    void SetNumber(Number &field)
    {
        const std::string_view value = Take();
        const Choice *choice = FindChoice(value);
        field = choice ? Number(choice->mValue) : value == "-" ? field : Number(ReadNumber(value));
    }

    const Tokens mValues;
    const Span<const NamedPlace> mPlaces;
    size_t mNext = 0;
    bool mIsRight = true;
};

class TreeReader
{
public:
    TreeReader(std::string_view text, Span<const NamedPlace> places)
        : mText(text), mTokens(SplitTokens(text)), mPlaces(places)
    {
    }

    bool IsAtEnd() const { return mNext == mTokens.size(); }
    u32 GetNodeCount() const { return mNodeCount; }
    /// Returns the position in the text at which reading stopped.
    u32 GetPlace() const { return u32(IsAtEnd() ? mText.size() : mTokens[mNext].data() - mText.data()); }

    /// Returns null if the text can't be understood.
    BehaviourNode *ReadNode()
    {
        const Word *word = FindWord();
        BehaviourNode *node = word ? CreateBehaviourNode(word->mNode.mType.mId, word->mNode.mType.mId) : nullptr;
        if (!node)
        {
            return nullptr;
        }
        ++mNext;
        node->mNodeId = ++mNodeCount;
        if (Accept("!") && node->IsKindOf(kConditionNode))
        {
            static_cast<ConditionNode *>(node)->mIsMonitor = true;
        }
        if (word->mMode != CompositeMode::FirstFailure)
        {
            static_cast<CompositeNode *>(node)->mMode = u32(word->mMode);
        }
        const bool isRead = word->mMakeQuery ? ReadQuery(*node, *word) : ReadFields(*node, *word);
        if (!isRead || (Accept("{") && !ReadChildren(*node)))
        {
            delete node;
            return nullptr;
        }
        return node;
    }

private:
    const Word *FindWord() const
    {
        for (const Word &word : kWords)
        {
            if (!IsAtEnd() && word.mName == mTokens[mNext])
            {
                return &word;
            }
        }
        return nullptr;
    }

    bool Accept(std::string_view token)
    {
        const bool isThere = !IsAtEnd() && mTokens[mNext] == token;
        mNext += isThere;
        return isThere;
    }

    bool ReadFields(BehaviourNode &node, const Word &word)
    {
        const Tokens names = SplitTokens(word.mNode.mFields);
        if (names.empty())
        {
            return true;
        }
        Tokens values(names.size(), "-");
        for (const std::string_view field : SplitTokens(word.mFields))
        {
            const size_t end = field.find(':');
            const auto name = std::ranges::find(names, field.substr(0, end));
            const bool isNext = field.substr(end + 1) == "$";
            if (name == names.end() || (isNext && IsAtEnd()))
            {
                return false;
            }
            values[size_t(name - names.begin())] = isNext ? mTokens[mNext++] : field.substr(end + 1);
        }
        ValueSource source(std::move(values), mPlaces);
        MemoryStream nothing;
        NodeFields all(nothing, source);
        node.TransferFields(all, node.GetBodyVersion());
        return source.IsRight();
    }

    bool ReadQuery(BehaviourNode &node, const Word &word)
    {
        if (IsAtEnd())
        {
            return false;
        }
        NodeQuery query = word.mMakeQuery();
        ValueSource radius({mTokens[mNext++]}, mPlaces);
        radius.Set(query.mRadius);
        static_cast<BestNodeCondition &>(node).mQuery = std::move(query);
        return radius.IsRight();
    }

    bool ReadChildren(BehaviourNode &parent)
    {
        while (!Accept("}"))
        {
            BehaviourNode *child = ReadNode();
            if (!child)
            {
                return false;
            }
            parent.AppendChild(child);
        }
        return true;
    }

    const std::string_view mText;
    const Tokens mTokens;
    const Span<const NamedPlace> mPlaces;
    size_t mNext = 0;
    u32 mNodeCount = 0;
};
}

bool ReadTreeText(const char *name, const char *text, BehaviourTree &outTree, u32 &outFault,
                  Span<const NamedPlace> places)
{
    TreeReader reader(text, places);
    outTree.mTreeId = HashName(name);
    outTree.mRoot = reader.ReadNode();
    outTree.mNodeCount = reader.GetNodeCount();
    outFault = reader.GetPlace();
    return outTree.mRoot && reader.IsAtEnd();
}
}
