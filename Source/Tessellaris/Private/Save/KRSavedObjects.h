#pragma once

#include "CoreMinimal.h"

class FArchive;
class UClass;
class UObject;
struct FObjectBaseSaveHeader;
struct FObjectSaveHeader;

/** What the archive proxies of saves and those of blueprints have in common. */
namespace KRSavedObjects
{
	/** Takes over the versions of the archive that the proxy stands before. */
	void InitProxy( FArchive& proxy, FArchive& inner );

	/** Returns the transform to spawn an actor at. An invalid one is logged, and replaced by the identity. A huge scale is replaced by 1. */
	FTransform RepairTransform( const UClass* objectClass, const FString& objectName, FTransform transform );

	/** Returns whether a world needs exactly one actor of this class: its settings, its game mode, its game state, or a subsystem. */
	bool IsSingleton( const UClass* actorClass );

	/** Returns null for a class that is gone, or whose objects are not saved any more. */
	UClass* FindSavedClass( const FObjectBaseSaveHeader& header );

	/** Creates an object that is not an actor. Returns found, which may be null, if that is not possible. */
	UObject* CreateObject( UClass* objectClass, const FObjectSaveHeader& header, const FString& name, UObject* found, UObject* outer );
}
