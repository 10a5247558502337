#pragma once

// Messages to a service of the program rather than an entity: sounds, subtitles, camera shakes, films.
// system_messages.cpp has one table for the services of a machine and one for the game's rules on the host. Messages in
// neither table go to the handlers that the game was set up with.

#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
// The owner of a service sets its handler at start-up. Handlers also receive messages from other machines, so they must
// read the payload with GetPayload. Return false if the message has no row, or already has another handler.
bool SetEngineMessageHandler(MessageId id, EntityMessageHandler handler);
bool SetGameMessageHandler(MessageId id, EntityMessageHandler handler);

// Return true if the message was handled.
bool HandleEngineSystemMessage(const EntityMessage &message);
bool HandleGameSystemMessage(const EntityMessage &message);
}
