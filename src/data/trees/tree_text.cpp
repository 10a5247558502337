#include "data/trees/tree_text.h"

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/squads/squad.h"
#include "core/streams/memory_stream.h"
#include "core/text/name_hash.h"
#include "entity/classes/nodes/node.h"
#include "entity/core/volume_base.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/property_names.h"

#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

namespace Kovra
{
namespace
{
struct Word
{
    std::string_view mName;
    u32 mNode;
    /// Of its fields, in their order. "$": the next value behind the word; "-": as it is without data.
    const char *mFields = "";
    CompositeMode mMode = CompositeMode::FirstFailure;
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

constexpr Word kWords[] = {
    // What runs which children.
    {"then", 701},                                    // one after the other, until one fails
    {"either", 701, "", CompositeMode::FirstSuccess}, // the next when one has failed
    {"while", 703},                                   // all at once, until the first ends
    {"first", 704},                                   // the first that has something to do
    {"any", 909},
    {"all", 908},
    {"not", 915},
    {"pace", 812, "$"}, // of walks: 0 to 1
    {"straight", 811},  // of walks: without bends over open ground
    {"limit", 801, "$"},
    {"rest", 808, "$ 1 1 0"},   // seconds after it has run, however it ended
    {"seldom", 808, "$ 1 0 0"}, // the same, but a failure doesn't count
    // It uses its better eyes from now on.
    {"alert", 810, "4 awareness #2 - - - - - -"},
    {"relax", 810, "4 awareness #0 awareness #2 - - - -"}, // its other eyes, meanwhile
    {"calm", 810, "4 awareness #0 - - - - - -"},           // from now on
    {"succeed", 804},
    {"fail", 803},

    // Questions.
    {"alarmed", 901},
    {"hurt", 903, "0 $ -"}, // below so many percent
    {"nearer", 904, "here 0 0 $ - - - target_place"},
    {"between", 904, "here 0 1 $ - $ - target_place"},
    {"farther", 904, "here 0 2 $ - - - target_place"},
    {"away", 904, "here 0 2 $ - - - place"},           // from where it believes the target to be
    {"knows", 911, "self target $"},                   // from what it has seen in the last seconds
    {"lacks", 907, "$ 2 -"},                           // it is nobody
    {"not_yet", 907, "$ 4 -"},                         // it is false
    {"found_dead", 907, "seen_kind 7 *3"},             // what it has noticed is a comrade's body
    {"by", 904, "here 0 0 $ - - - $"},                 // so near to a place
    {"open", 905, "$ - target 3128418 - - - - - - 0"}, // the target's eyes see a place

    {"goes_ahead", 907, "order 7 ~4"}, // is to, for its squad
    {"has_way", 907, "way 1 -"},
    {"is_needed", 907, "helps 3 -"},
    // A place within so many metres from which the target can be shot at, but can't shoot. Not behind him, not too near
    // to the target; the nearer the better.
    {"find_cover",
     919,
     "1 $ here 0 2 0 8 1 2 0 4 "
     "6 1 0 6 1 target_place 1 "
     "4 0 0 4 1 0 7 100 target_place "
     "5 1 0 5 0.2 here here target_place 0 110 "
     "4 0 0 4 1 1 0 12 here "
     "0 0 0 cover"},
    // A comrade stands nearer than that. Whoever it is is noted where marksmen note their post.
    {"crowded",
     919,
     "1 $ here 0 2 0 8 1 1000 1 2 "
     "2 0 0 2 1 0 self "
     "100007 0 0 100007 1 0 "
     "0 0 0 post"},

    // Points of marksmen.
    {"find_post", 919, "1 $ here 0 2 0 8 1 2 0 2 0 0 0 0 0 1 32777 4 0 0 4 1 1 0 100 here 0 0 0 post"},

    // Deeds.
    {"idle", 103},
    {"walk", 107, "$ - - -"},
    {"gather", 107, "$ - $ 1"},    // somewhere within so many metres of a place
    {"follow", 1040, "$ $ $ - -"}, // whom, from and to which distance
    {"strike", 1036},
    {"leap", 1039, "$"},                                       // at who is farther away than that
    {"shoulder", 1037},                                        // the charge that it carries
    {"light", 111, "%Dravik2_Move_Suicide $ =undead_suicide"}, // the same, for all to see; towards whom
    {"explode", 1038},                                         // once it is lit
    {"shoot", 1002, "target - - -"},
    {"shoot_at", 1002, "$ - - -"}, // a thing; fails once it is gone
    {"reload", 1003},
    {"throw", 1012},
    {"keep", 806, "$"},                               // a node, for itself
    {"leave_cover", 810, "4 - - cover @999 - - - -"}, // in the end
    {"go_ahead", 810, "4 doing ~4 doing ~3 - - - -"}, // its squad sees that it does
    {"help", 810, "4 doing ~2 doing ~3 - - - -"},     // its squad leaves it alone meanwhile
    {"with_partner", 3000},
    {"raise", 1021},                                   // him, who lies beside it
    {"kneel", 810, "4 posture ^0 posture ^2 - - - -"}, // meanwhile
    {"get_up", 810, "4 - - posture ^2 - - - -"},       // in the end
    {"sidestep", 1030, "target_place 2.5 2 no"},
    {"step_back", 1030, "target_place 3 2 yes"}, // to the side where there is no room
    {"dodge", 1031},                             // grenades
    {"unearth", 1042, "no - - %undead.unearth"}, // itself: nothing moves its body meanwhile
    {"call", 1041, "yes - - - - - $ $ $ $"},     // others to its side, by the number of players
    {"watch", 104, "$ 0 3 0"},
    {"patrol", 106, "way 1 0"},
    {"choose", 110, "$ $"}, // what it notes, and whom
    {"go", 1015, "- - -"},  // before questions that can only be asked then
    {"man", 1025, "$"},     // a sniper point
    {"snipe", 1028},
    {"lurk", 1027},
    // Of vehicles: the first gun with what is heavy, the second in bursts, the first with both.
    {"drive", 1018, "-"},
    {"fire_cannon", 1022, "- -"},
    {"fire_second", 1024},
    {"fire_turret", 1033, "- -"},
    // To somebody's side, from place to place. "on" fails behind the last one.
    {"flank", 1009, "here target_place 1"},
    {"on", 1010},
    {"again", 802, "0 0 - -"}, // until it fails
    // From cover, by the trees of these names.
    {"fight_behind", 2000, "%Cover.Enter 0 %Cover.Wait %Cover.Rise %Cover.Return %Cover.Fire $"},
    {"move", 111, "$ $ $ $"}, // its name, where to, how turned, the clip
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
                field = NodeParameter(ParameterMode::Self);
                field.mPath[0] = reference.mPath[0];
                field.mPath[1] = reference.mPath[1];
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
    /// "#1": an enum, "~1", "^1" and "*1": a role, a posture and a SeenKind, "@1": an entity, "=name": an asset,
    /// "&name": a blueprint of minds, "[1;2;3": a place.
    TypedValue ReadValue(std::string_view value)
    {
        if (value == "yes" || value == "no")
        {
            return MakeBoolValue(value == "yes");
        }
        const std::string_view rest = value.substr(1);
        switch (value[0])
        {
        case '#':
            return MakeValue(&TypedValue::AssignEnumValue, EnumValue{u32(ReadNumber(rest))});
        case '~':
            return MakeValue(&TypedValue::AssignEnumValue, EnumValue{u32(ReadNumber(rest)), kSquadRoleType});
        case '^':
            return MakeValue(&TypedValue::AssignEnumValue, EnumValue{u32(ReadNumber(rest)), PropertyType::kPosture});
        case '*':
            return MakeValue(&TypedValue::AssignEnumValue, EnumValue{u32(ReadNumber(rest)), PropertyType::kSeenKind});
        case '@':
            return MakeEntityRefValue(EntityId(ReadNumber(rest)), 0);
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
        field = value == "-" ? field : Number(ReadNumber(value));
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
        BehaviourNode *node = word ? CreateBehaviourNode(word->mNode, word->mNode) : nullptr;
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
        if (!ReadFields(*node, word->mFields) || (Accept("{") && !ReadChildren(*node)))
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

    bool ReadFields(BehaviourNode &node, const char *fields)
    {
        Tokens values = SplitTokens(fields);
        if (values.empty())
        {
            return true;
        }
        for (std::string_view &value : values)
        {
            if (value == "$")
            {
                if (IsAtEnd())
                {
                    return false;
                }
                value = mTokens[mNext++];
            }
        }
        ValueSource source(std::move(values), mPlaces);
        MemoryStream nothing;
        NodeFields all(nothing, source);
        node.TransferFields(all, node.GetBodyVersion());
        return source.IsRight();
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
