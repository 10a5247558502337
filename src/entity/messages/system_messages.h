#pragma once

// Messages that are meant for no entity but for a service of the program: sounds, subtitles, camera shakes, films.
// Those to the services of a machine and those to the game's rules on the host each have a table in
// system_messages.cpp. What no table has goes to the handlers that the game was set up with.

#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
// The owner of a service enters its function at start-up. It gets messages from other machines too, so it must take the
// payload with GetPayload. False: the message has no row, or another owner.
bool SetEngineMessageHandler(MessageId id, EntityMessageHandler handler);
bool SetGameMessageHandler(MessageId id, EntityMessageHandler handler);

// True: handled.
bool HandleEngineSystemMessage(const EntityMessage &message);
bool HandleGameSystemMessage(const EntityMessage &message);
}
