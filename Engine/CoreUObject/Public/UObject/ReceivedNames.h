#pragma once

#include "Containers/StringView.h"
#include "UObject/NameTypes.h"

/**
 * Turns a text that came over the network into a name. Names are never freed, so all network code that reads one calls this.
 *
 * Inside a FClientNameScope, a name that does not exist yet is charged to that client and to the budget of the whole process,
 * net.MaxClientNameBytes. Once either is used up, such a name reads as none. Names that exist are always found.
 */
COREUOBJECT_API FName MakeReceivedName(FStringView Text);

/** Marks the time in which a server reads a message of one of its clients. Game thread only. */
class COREUOBJECT_API FClientNameScope
{
public:
	/** @param ClientNameBytes what this client's names have cost so far; null if the message is not from a client. */
	explicit FClientNameScope(int32* ClientNameBytes);
	~FClientNameScope();
	FClientNameScope(const FClientNameScope&) = delete;
	FClientNameScope& operator=(const FClientNameScope&) = delete;

private:
	int32* const Outer;
};
