#pragma once

#include "net/node/online_events.h"

namespace Kovra
{
class OnlineNode;

/// Receives events of one kind for its owner: all of them, the answer to one call, or both. It forgets the call before
/// passing on the answer, so the owner may wait for another at once. The handler may destroy this object.
///
///     SteamCallbackObject mEntered = SteamCallbackObject::To<&LobbyRecord::OnEntered>(this);
///     void OnEntered(const LobbyEnteredEvent &event);
///     ...
///     mEntered.SetCallResult(node, node.Lobbies().Join(lobby));
class SteamCallbackObject
{
public:
    template <auto kMethod, class Owner>
    static SteamCallbackObject To(Owner *owner)
    {
        using Event = decltype(EventOf(kMethod));
        return SteamCallbackObject(Event::kId,
                                   owner,
                                   [](void *owner, const void *event)
                                   { (static_cast<Owner *>(owner)->*kMethod)(*static_cast<const Event *>(event)); });
    }
    /// For plain functions.
    template <auto kFunction>
    static SteamCallbackObject To()
    {
        using Event = decltype(EventOf(kFunction));
        return SteamCallbackObject(
            Event::kId, nullptr, [](void *, const void *event) { kFunction(*static_cast<const Event *>(event)); });
    }

    ~SteamCallbackObject();
    SteamCallbackObject(const SteamCallbackObject &) = delete;
    SteamCallbackObject &operator=(const SteamCallbackObject &) = delete;

    void Register(OnlineNode &node);
    void Unregister();
    /// Waits for the answer to this call instead of the previous one. 0 waits for none.
    void SetCallResult(OnlineNode &node, CallId call);
    void CancelCallResult();

private:
    friend class OnlineNode;
    using Handler = void (*)(void *owner, const void *event);

    SteamCallbackObject(OnlineEvent id, void *owner, Handler handler) : mId(id), mOwner(owner), mHandler(handler) {}

    template <class Owner, class Event>
    static Event EventOf(void (Owner::*)(const Event &));
    template <class Event>
    static Event EventOf(void (*)(const Event &));

    void Enter(OnlineNode &node);
    void Forget();

    const OnlineEvent mId;
    void *const mOwner;
    const Handler mHandler;
    OnlineNode *mNode = nullptr;
    bool mIsRegistered = false;
    CallId mCall = 0;
};
}
