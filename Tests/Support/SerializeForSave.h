#pragma once

#include "GameFramework/Actor.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"

/** Writes an actor's saved data, or reads it, without a save file. */
inline void SerializeForSave(AActor& Actor, FArchive& Bytes)
{
	FObjectAndNameAsStringProxyArchive Archive(Bytes, false);
	Archive.ArIsSaveGame = Bytes.ArIsSaveGame = true;
	Actor.Serialize(Archive);
	if (Archive.IsError())
	{
		Bytes.SetError();
	}
}
