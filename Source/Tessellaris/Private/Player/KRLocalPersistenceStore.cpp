/*
 * Keeps named entries in memory for a limited time: storing stamps an entry with the current time,
 * and Tick drops it once it is older than its own ValidTime. Reading does not look at the age, so
 * an outdated entry can still be returned until the next Tick.
 */
#include "Player/KRLocalPersistenceStore.h"

#include "CoreGlobals.h"
#include "HAL/PlatformTime.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLocalPersistenceStore )

bool UKRLocalPersistenceStore::StoreData( const FString& HumanReadableIdentifier, FKRLocalPersistenceStoreEntry data, bool bOverwriteIfDuplicate )
{
	if( !bOverwriteIfDuplicate && mLocalStore.Contains( HumanReadableIdentifier ) )
	{
		return false;
	}
	data.StoredTime = FPlatformTime::Seconds();
	mLocalStore.Add( HumanReadableIdentifier, MoveTemp( data ) );
	return true;
}

bool UKRLocalPersistenceStore::GetStoredData( const FString& HumanReadableIdentifier, FKRLocalPersistenceStoreEntry& outData ) const
{
	const FKRLocalPersistenceStoreEntry* const Entry = mLocalStore.Find( HumanReadableIdentifier );
	if( Entry )
	{
		outData = *Entry;
	}
	return Entry != nullptr;
}

bool UKRLocalPersistenceStore::RemoveStoredData( const FString& HumanReadableIdentifier ) { return mLocalStore.Remove( HumanReadableIdentifier ) > 0; }

void UKRLocalPersistenceStore::Tick( float deltaTime )
{
	if( mLastTickedFrame == GFrameCounter )
	{
		return;
	}
	mLastTickedFrame = GFrameCounter;

	const double Now = FPlatformTime::Seconds();
	for( auto It = mLocalStore.CreateIterator(); It; ++It )
	{
		// A ValidTime of zero or less keeps the entry until it is removed or overwritten. With 5,
		// an entry stored at second 100 is still kept at 105 and goes at the first tick after
		// that.
		if( It.Value().ValidTime > 0.f && Now - It.Value().StoredTime > It.Value().ValidTime )
		{
			It.RemoveCurrent();
		}
	}
}
