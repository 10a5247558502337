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
/// A kind of nodes with the names of its fields, in the order in which the node has them.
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
/// What is written when the child starts, stops, and ends well or badly.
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
    /// "field:value", for those that aren't as without data. "$" is the next value behind the word.
    const char *mFields = "";
    CompositeMode mMode = CompositeMode::FirstFailure;
    /// Of a search: what it looks for. The value behind the word is how many metres away that may be.
    NodeQuery (*mMakeQuery)() = nullptr;
};

/// What fields may hold that are neither numbers nor names.
struct Choice
{
    std::string_view mName;
    u32 mValue;
    NameHash mType = 0;
};
constexpr Choice kChoices[] = {
    {"no", 0},
    {"yes", 1},
    // Of distances and health.
    {"below", 0},
    {"between", 1},
    {"above", 2},
    // Of comparisons.
    {"somebody", 1},
    {"nobody", 2},
    {"true", 3},
    {"false", 4},
    {"equal", 7},
    // Of lines: what may be in their way.
    {"walls", 0},
    // Of repetitions: how long, and what ends them.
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

// Places and people as an agent sees them: steps from itself on.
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
    {"cover", {MindProperty::kChosenCover}}, // the point that it has chosen
    {"cover_place", {MindProperty::kChosenCover, PositionProperty}},
    {"cover_rotation", {MindProperty::kChosenCover, RotationProperty}}, // of who sits there
    {"order", {MindProperty::kRole}},                                   // what its squad wants of it
    {"doing", {MindProperty::kRoleNow}},                                // and what it does of that
    {"way", {CharacterProperty::kGuidanceNode}},                        // the first node of the way that it is led
    {"flank_place", {MindProperty::kNextFlankNode, PositionProperty}},  // the next on its way round
    {"cover_used", {MindProperty::kChosenCover, Node::kInUseProperty}},
    {"helps", {MindProperty::kHelps}}, // somebody of its squad lies, and it is to go to him
    {"partner_side", {MindProperty::kPlaceBesidePartner}},
    {"posture", {CharacterProperty::kPosture}},
    {"post", {MindProperty::kSniperPoint}}, // its sniper point
    {"post_place", {MindProperty::kSniperPoint, PositionProperty}},
    {"post_used", {MindProperty::kSniperPoint, Node::kInUseProperty}},
    {"way_place", {CharacterProperty::kGuidanceNode, PositionProperty}}, // where the first node of its way is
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

/// A place from which the target can be shot at, but can't shoot. Not behind him, not too near to the target; the
/// nearer the better.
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

/// The nearest comrade, who is noted where marksmen note their post.
NodeQuery MakeCrowdQuery()
{
    NodeQuery query;
    query.mSource = NodeQuery::kOtherSide;
    query.mCentre = Refer("here");
    query.mResult = Refer("post");
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::IsEntity, .mParameters = {Refer("self")}});
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::IsDead});
    query.mScorers.GrowAndAppend({.mKind = QueryScorer::Distance,
                                  .mWord = QueryScorer::NearerIsBetter,
                                  .mParameters = {Number(0), Number(10), Refer("here")}});
    return query;
}

/// The nearest point of marksmen.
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
    // What runs which children.
    {"then", {kSequenceNodeType}},                                    // one after the other, until one fails
    {"either", {kSequenceNodeType}, "", CompositeMode::FirstSuccess}, // the next when one has failed
    {"while", {kParallelNodeType}},                                   // all at once, until the first ends
    {"first", {kPriorityNodeType}},                                   // the first that has something to do
    {"any", {kAnyNodeType}},
    {"all", {kAllNodeType}},
    {"not", {kNotNodeType}},
    {"pace", {kControllerValueNodeType, "pace"}, "pace:$"}, // of walks: 0 to 1
    {"straight", {kRouteSettingsNodeType}},                 // of walks: without bends over open ground
    {"limit", {kTimeLimitNodeType, "time"}, "time:$"},
    {"rest", kCooldown, "time:$ after_success:yes after_failure:yes"}, // seconds after it has run, however it ended
    {"seldom", kCooldown, "time:$"},                                   // the same, but a failure doesn't count
    {"alert", kPhases, "start:awareness start_value:fighting"},        // it uses its better eyes from now on
    {"relax", kPhases, "start:awareness start_value:calm stop:awareness stop_value:fighting"}, // its others, meanwhile
    {"calm", kPhases, "start:awareness start_value:calm"},                                     // from now on
    {"succeed", {kSucceedNodeType}},
    {"fail", {kFailNodeType}},

    // Questions.
    {"alarmed", {kHasThreatNodeType}},
    {"hurt", kHealth, "is:below low:$"}, // below so many percent
    {"nearer", kDistance, "from:here is:below inner_radius:$ to:target_place"},
    {"between", kDistance, "from:here is:between inner_radius:$ outer_radius:$ to:target_place"},
    {"farther", kDistance, "from:here is:above inner_radius:$ to:target_place"},
    {"away", kDistance, "from:here is:above inner_radius:$ to:place"}, // from where it believes the target to be
    {"by", kDistance, "from:here is:below inner_radius:$ to:$"},       // so near to a place
    {"knows", {kTargetKnownNodeType, "who whom age"}, "who:self whom:target age:$"}, // from what it has just seen
    {"lacks", kCompare, "left:$ is:nobody"},
    {"not_yet", kCompare, "left:$ is:false"},
    {"found_dead", kCompare, "left:seen_kind is:equal right:dead"}, // what it has noticed is a comrade's body
    {"goes_ahead", kCompare, "left:order is:equal right:rear"},     // is to, for its squad
    {"has_way", kCompare, "left:way is:somebody"},
    {"is_needed", kCompare, "left:helps is:true"},
    {"open", kClearLine, "from:$ to:target to_locator:eyes what:walls"}, // the target's eyes see a place
    {"find_cover", {kBestNodeConditionNodeType}, "", CompositeMode::FirstFailure, MakeCoverQuery},
    {"crowded", {kBestNodeConditionNodeType}, "", CompositeMode::FirstFailure, MakeCrowdQuery}, // who stands so near
    {"find_post", {kBestNodeConditionNodeType}, "", CompositeMode::FirstFailure, MakePostQuery},

    // Deeds.
    {"idle", {kIdleNodeType}},
    {"walk", kMoveTo, "to:$"},
    {"gather", kMoveTo, "to:$ most_scatter:$ arrival:1"}, // somewhere within so many metres of a place
    {"follow", kFollow, "target:$ near:$ far:$"},         // whom, from and to which distance
    {"strike", {kMeleeAttackNodeType}},
    {"leap", {kRangedMeleeAttackNodeType, "distance"}, "distance:$"}, // at who is farther away than that
    {"shoulder", {kTakeChargeNodeType}},                              // the charge that it carries
    // The same, for all to see; towards whom.
    {"light", kPlaySuicide, "move:%Dravik2_Move_Suicide towards:$ clip:=undead_suicide"},
    {"explode", {kLightChargeNodeType}}, // once it is lit
    {"shoot", kAttackTarget, "target:target"},
    {"shoot_at", kAttackTarget, "target:$"}, // a thing; fails once it is gone
    {"reload", {kReloadWeaponNodeType}},
    {"throw", {kThrowItemNodeType}},
    {"keep", {kReserveNodeNodeType, "node"}, "node:$"},                               // a node, for itself
    {"leave_cover", kPhases, "stop:cover stop_value:@none"},                          // in the end
    {"go_ahead", kPhases, "start:doing start_value:rear stop:doing stop_value:open"}, // its squad sees that it does
    {"help", kPhases, "start:doing start_value:away stop:doing stop_value:open"}, // its squad leaves it alone meanwhile
    {"with_partner", {kPartnerNodeType}},
    {"raise", {kHelpUpNodeType}},                                                            // him, who lies beside it
    {"kneel", kPhases, "start:posture start_value:crouches stop:posture stop_value:stands"}, // meanwhile
    {"get_up", kPhases, "stop:posture stop_value:stands"},                                   // in the end
    {"sidestep", kSideStep, "from:target_place step:2.5 free:2 away_first:no"},
    {"step_back", kSideStep, "from:target_place step:3 free:2 away_first:yes"}, // to the side where there is no room
    {"step_away", kSideStep, "from:$ step:1.3 free:1.3 away_first:yes"},
    {"dodge", {kGrenadeReactionNodeType}},                                      // grenades
    {"unearth", kBodyAnimation, "uses_place:no animation:%undead.unearth"}, // itself: nothing moves its body meanwhile
    {"call", kSpawnGroup, "waits:yes one:$ two:$ three:$ four:$"}, // others to its side, by the number of players
    {"watch", kAimAtPosition, "at:$ ends:no"},
    {"patrol", kUseGuidance, "node:way is_led:yes"},
    {"choose", {kSetValueNodeType, "where what"}, "where:$ what:$"}, // what it notes, and whom
    {"go", {kCompleteNodeType}},                                     // before questions that can only be asked then
    {"man", {kSetSniperPointNodeType, "point"}, "point:$"},
    {"snipe", {kSniperPointFireNodeType}},
    {"lurk", {kSniperPointNodeType}},
    // Of vehicles: the first gun with what is heavy, the second in bursts, the first with both.
    {"drive", {kVehicleMoveNodeType}},
    {"fire_cannon", {kVehicleMainGunNodeType}},
    {"fire_second", {kVehicleSecondGunNodeType}},
    {"fire_turret", {kVehicleTwinGunNodeType}},
    // To somebody's side, from place to place. "on" fails behind the last one.
    {"flank", kTacticalMove, "from:here target:target_place flanks:yes"},
    {"on", {kNextTacticalNodeNodeType}},
    {"again", kRepeat, "until:count stops_on:a_failure"}, // until it fails
    // From cover, by the trees of these names.
    {"fight_behind",
     kCoverSequence,
     "enter:%Cover.Enter wait:%Cover.Wait rise:%Cover.Rise return:%Cover.Return fire:%Cover.Fire cover:$"},
    {"move", kPlayMove, "move:$ place:$ rotation:$ clip:$"},
};

using Tokens = std::vector<std::string_view>;

/// Words, numbers, braces and "!".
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

    /// All values were understood, and no more were there than fields.
    bool IsRight() const { return mIsRight && mNext == mValues.size(); }

private:
    std::string_view Take()
    {
        mIsRight &= mNext < mValues.size();
        return mIsRight ? mValues[mNext++] : "-";
    }
    /// A choice, "@1": an entity, "=name": an asset, "&name": a blueprint of minds, "[1;2;3": a place.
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
    /// In the text, where it couldn't go on.
    u32 GetPlace() const { return u32(IsAtEnd() ? mText.size() : mTokens[mNext].data() - mText.data()); }

    /// Null for what can't be understood.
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
