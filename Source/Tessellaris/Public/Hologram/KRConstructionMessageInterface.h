#pragma once

#include "Factory/KRNetConstructionID.h"
#include "UObject/Interface.h"

#include "KRConstructionMessageInterface.generated.h"

UINTERFACE()
class TESSELLARIS_API UKRConstructionMessageInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by objects whose placement travels from a client to the server in a construct message. */
class TESSELLARIS_API IKRConstructionMessageInterface
{
	GENERATED_BODY()

public:
	/** Captures whatever the message carries that is not in a property already. */
	virtual void PreConstructMessageSerialization() = 0;

	/** Writes or reads the placement. A reader sets the archive's error flag at the first fault, and reads no further. */
	virtual void SerializeConstructMessage( FArchive& ar, FNetConstructionID id ) = 0;

	/** Applies what was read. */
	virtual void PostConstructMessageDeserialization() = 0;
};
