/*
 * Decides which objects are saved and calls their events before and after a save, with as little
 * reflection as possible. Batches first sort the objects by whether content overrides an event,
 * which is a property of the class. Native answers then need only a direct call, while content is
 * reached through the Execute functions, in the order of the objects.
 */
#include "Save/SaveEvents.h"

#include "HAL/PlatformMisc.h"
#include "Misc/EngineVersion.h"
#include "Save/ForEachBatch.h"
#include "Save/ForEachPrefetched.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveInterface.h"

namespace
{
	/** Knows for the classes that it has been asked about whether content answers one of these events. */
	class FContentEvents
	{
	public:
		explicit FContentEvents( std::initializer_list<const TCHAR*> names )
			: mNames( names )
		{}

		bool HasAny( const UClass* objectClass )
		{
			if( const bool* const Known = mClasses.Find( objectClass ) )
			{
				return *Known;
			}
			const bool HasAny = mNames.ContainsByPredicate(
				[ objectClass ]( const TCHAR* name )
				{
					// The search also covers parent classes and returns the most derived override,
					// so a class whose Blueprint parent overrides the event counts as well. A
					// function found in a native class does not.
					const UFunction* const Function = objectClass->FindFunctionByName( name );
					return Function && !CastChecked<UClass>( Function->GetOuter() )->HasAnyClassFlags( CLASS_Native );
				} );
			return mClasses.Add( objectClass, HasAny );
		}

	private:
		const TArray<const TCHAR*, TInlineAllocator<2>> mNames;
		TMap<const UClass*, bool> mClasses;
	};
}

TArray<UObject*> SelectSavedObjects( TConstArrayView<UObject*> objects )
{
	struct FBatch
	{
		TArray<UObject*> Saved;
		/** Which of them the game thread has to ask. */
		TArray<int32> Open;
	};
	const TArray<FBatch> Batches = ForEachBatch( objects,
		[]( TConstArrayView<UObject*> batch )
		{
			FBatch Result;
			// Each batch has its own cache, so no lock is needed, but a class may be looked up
			// once per batch.
			FContentEvents ContentEvents{ TEXT( "ShouldSave" ) };
			ForEachPrefetched( batch,
				[ & ]( UObject* object )
				{
					if( ContentEvents.HasAny( object->GetClass() ) )
					{
						// Kept for now, so that its place in the order is not lost; the loop below
						// drops it if content refuses.
						Result.Open.Add( Result.Saved.Add( object ) );
					}
					else if( IKRSaveInterface::Execute_ShouldSave( object ) )
					{
						Result.Saved.Add( object );
					}
				} );
			return Result;
		} );
	TArray<UObject*> Saved;
	Saved.Reserve( objects.Num() );
	for( const FBatch& Batch : Batches )
	{
		// The first object not yet appended. With A, B, C, D and B and C open, a refused B appends
		// A and moves this to 2; an accepted C leaves it there, and the rest, C and D, follows at
		// the end.
		int32 Begin = 0;
		for( const int32 Index : Batch.Open )
		{
			Saved.Append( Batch.Saved.GetData() + Begin, Index - Begin );
			Begin = IKRSaveInterface::Execute_ShouldSave( Batch.Saved[ Index ] ) ? Index : Index + 1;
		}
		Saved.Append( Batch.Saved.GetData() + Begin, Batch.Saved.Num() - Begin );
	}
	return Saved;
}

FSaveEvents::FSaveEvents( TConstArrayView<UObject*> objects )
	: mBatches( ForEachBatch( objects,
		[]( TConstArrayView<UObject*> batch )
		{
			FContentEvents ContentEvents{ TEXT( "PreSaveGame" ), TEXT( "PostSaveGame" ) };
			TArray<FReceiver> Receivers;
			Receivers.Reserve( batch.Num() );
			ForEachPrefetched( batch,
				[ & ]( UObject* object ) {
					// Also null if only content implements the interface, as the cast then fails.
					// These are bare pointers that keep no object alive, so the objects must
					// outlive the calls.
					Receivers.Add( { object, ContentEvents.HasAny( object->GetClass() ) ? nullptr : Cast<IKRSaveInterface>( object ) } );
				} );
			return Receivers;
		} ) )
{}

void FSaveEvents::Call( void ( IKRSaveInterface::*native )( int32, int32 ), void ( *execute )( UObject*, int32, int32 ) ) const
{
	const int32 GameVersion = FEngineVersion::Current().GetChangelist();
	constexpr int32 Ahead = 16;
	for( const TArray<FReceiver>& Receivers : mBatches )
	{
		for( int32 Index = 0; Index < Receivers.Num(); ++Index )
		{
			if( Index + Ahead < Receivers.Num() )
			{
				// Only a hint to the processor, so a null pointer does no harm here. In a batch of
				// 20, the first 4 rounds fetch the last 4 receivers.
				FPlatformMisc::Prefetch( Receivers[ Index + Ahead ].Native );
			}
			const FReceiver& Receiver = Receivers[ Index ];
			if( Receiver.Native )
			{
				( Receiver.Native->*native )( FSaveCustomVersion::LatestVersion, GameVersion );
			}
			else
			{
				execute( Receiver.Object, FSaveCustomVersion::LatestVersion, GameVersion );
			}
		}
	}
}

void FSaveEvents::CallPreSaveGame() const { Call( &IKRSaveInterface::PreSaveGame_Implementation, &IKRSaveInterface::Execute_PreSaveGame ); }

void FSaveEvents::CallPostSaveGame() const { Call( &IKRSaveInterface::PostSaveGame_Implementation, &IKRSaveInterface::Execute_PostSaveGame ); }
