#pragma once

#include "Net/NetSocket.h"
#include "Templates/Function.h"

namespace NetSockets
{
	/** Calls the function for each datagram that an in-process socket sends, even if it gets lost. Null ends that. */
	ENGINE_API void SetLocalObserver(TFunction<void(const FNetAddress& Receiver, const uint8* Data, int32 Num)> Observer);
	/**
	 * Gives an in-process socket another port, as a router may do with a client, and the bytes of an address. Its line keeps its conditions. Returns the new
	 * port.
	 */
	ENGINE_API int32 MoveLocal(int32 Port, const FNetAddress& Host = FNetAddress());
}
