#pragma once

#include "Containers/ArrayView.h"
#include "CoreMinimal.h"

class IKRSaveInterface;
class UObject;

/** Returns the objects whose ShouldSave returns true, in their order. The workers call it, but what content answers is left to the game thread. */
TArray<UObject*> SelectSavedObjects( TConstArrayView<UObject*> objects );

/** Calls PreSaveGame and PostSaveGame of many objects. It looks them up on all cores, once for each class, so that little is left for the game thread. */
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
