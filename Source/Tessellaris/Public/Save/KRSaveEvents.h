#pragma once

#include "Containers/ArrayView.h"
#include "CoreMinimal.h"

class IKRSaveInterface;
class UObject;

/** Returns the objects whose ShouldSave returns true, in their order. The workers call it, but what content answers is left to the game thread. */
TArray<UObject*> SelectSavedObjects( TConstArrayView<UObject*> objects );

/** Returns false if PreSaveGame and PostSaveGame of the object would do nothing now, so that a save need not call them. Any thread may ask. */
TESSELLARIS_API bool HasSaveEvents( const UObject* object );

/**
 * Calls PreSaveGame and PostSaveGame of many objects, in their order. It finds out on all cores which of them have anything to do then, because the game thread
 * would wait for the memory of each object.
 */
class FSaveEvents
{
public:
	explicit FSaveEvents( TConstArrayView<UObject*> objects );

	void CallPreSaveGame() const;
	void CallPostSaveGame() const;

private:
	struct FReceiver
	{
		UObject* Object;
		/** Null if content answers one of the events. */
		IKRSaveInterface* Native;
	};

	void Call( void ( IKRSaveInterface::*native )( int32, int32 ), void ( *execute )( UObject*, int32, int32 ) ) const;

	TArray<TArray<FReceiver>> mBatches;
};
