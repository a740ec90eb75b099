/*
 * Picks the objects that belong in a save and calls PreSaveGame and PostSaveGame only on those
 * where the call can have an effect. Both selections run in batches and ask questions about a
 * class through TPerClass. SelectSavedObjects leaves answers that Blueprints give to a second pass
 * after the batches. The constructor of FSaveEvents fixes the receivers once, and CallPreSaveGame
 * and CallPostSaveGame then walk that same list through Call.
 */
#include "Save/KRSaveEvents.h"

#include "Buildables/KRBuildableAttachmentMerger.h"
#include "Buildables/KRBuildableAttachmentSplitter.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildablePowerPole.h"
#include "Buildables/KRBuildableResourceExtractor.h"
#include "Buildables/KRBuildableStorage.h"
#include "Buildables/KRBuildableWire.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "HAL/PlatformMisc.h"
#include "Inventory/KRInventoryComponent.h"
#include "Misc/EngineVersion.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeConnectionFactory.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Save/ForEachBatch.h"
#include "Save/ForEachPrefetched.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveInterface.h"
#include "Save/PerClass.h"

#include <type_traits>

namespace
{
	bool IsAnsweredByContent( const UClass* objectClass, const TCHAR* eventName )
	{
		// The search includes parent classes, and the outer of the function found is the class
		// that declares it. If that class is not native, a Blueprint has overridden the event.
		const UFunction* const Function = objectClass->FindFunctionByName( eventName );
		return Function && !CastChecked<UClass>( Function->GetOuter() )->HasAnyClassFlags( CLASS_Native );
	}

	/** Who answers PreSaveGame and PostSaveGame of an object. */
	enum class ESaveEvents : uint8
	{
		/** Nobody: both functions are empty. */
		None,
		/** Only the PostSaveGame of all buildings, which forgets who has just built the building. */
		Building,
		// C++ code answers, so the function can be called directly through the interface pointer.
		Native,
		// A Blueprint answers at least one of the two, so both go through the Execute_ functions,
		// which find the override.
		Content
	};

	/** Returns whether the native class is one of these. None of them may override what Base does in the two events. */
	template<class Base, class... Classes> bool IsAnyOf( const UClass* nativeClass )
	{
		// The type of a member function pointer names the class that declares the function. If
		// AKRBuildableStorage declared its own PreSaveGame_Implementation, its pointer type would
		// differ from that of AKRBuildable and the build would stop here. A body added to Base
		// itself goes unnoticed, so the choice in FindSaveEvents must then be checked by hand.
		static_assert( ( std::is_same_v<decltype( &Classes::PreSaveGame_Implementation ), decltype( &Base::PreSaveGame_Implementation )> && ... ) );
		static_assert( ( std::is_same_v<decltype( &Classes::PostSaveGame_Implementation ), decltype( &Base::PostSaveGame_Implementation )> && ... ) );
		// Compares for the exact class. A native subclass that is not listed may override the
		// events, and so it must not match.
		return ( ( nativeClass == Classes::StaticClass() ) || ... );
	}

	/** Knows only the classes that a large factory has the most objects of. The functions of all others are called, whether they are empty or not. */
	ESaveEvents FindSaveEvents( const UClass* objectClass )
	{
		if( IsAnsweredByContent( objectClass, TEXT( "PreSaveGame" ) ) || IsAnsweredByContent( objectClass, TEXT( "PostSaveGame" ) ) )
		{
			return ESaveEvents::Content;
		}
		// Climbs from a Blueprint class to its nearest native parent, whose C++ functions the
		// object runs. The loop ends at UObject at the latest, which is native.
		const UClass* Native = objectClass;
		while( !Native->HasAnyClassFlags( CLASS_Native ) )
		{
			Native = Native->GetSuperClass();
		}
		if( IsAnyOf<UKRConnectionComponent, UKRFactoryConnectionComponent, UKRPipeConnectionComponent, UKRPipeConnectionFactory, UKRPowerConnectionComponent>(
				Native )
			|| IsAnyOf<UKRInventoryComponent, UKRInventoryComponent>( Native ) || IsAnyOf<UKRPowerInfoComponent, UKRPowerInfoComponent>( Native )
			|| IsAnyOf<IKRSaveInterface, AKRConveyorChainActor, AKRConveyorChainActor_RepSizeMedium, AKRConveyorChainActor_RepSizeLarge>( Native ) )
		{
			return ESaveEvents::None;
		}
		return IsAnyOf<AKRBuildable, AKRBuildableAttachmentMerger, AKRBuildableAttachmentSplitter, AKRBuildableConveyorBelt, AKRBuildableConveyorLift,
				   AKRBuildableManufacturer, AKRBuildablePipeline, AKRBuildablePowerPole, AKRBuildableResourceExtractor, AKRBuildableStorage, AKRBuildableWire>(
				   Native )
			? ESaveEvents::Building
			: ESaveEvents::Native;
	}

	bool HasSaveEvents( const UObject* object, ESaveEvents ofClass )
	{
		// The cast holds because Building is only given to classes whose native parent is a listed
		// building. Without an instigator there is nothing to forget, so the building needs no
		// call.
		return ofClass == ESaveEvents::Building ? static_cast<const AKRBuildable*>( object )->GetBuildEffectInstigator() != nullptr
												: ofClass != ESaveEvents::None;
	}
}

// Applies the same test as the constructor of FSaveEvents to a single object, but examines the
// class anew on each call.
bool HasSaveEvents( const UObject* object ) { return HasSaveEvents( object, FindSaveEvents( object->GetClass() ) ); }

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
			TPerClass IsOpen( []( const UClass* objectClass ) { return IsAnsweredByContent( objectClass, TEXT( "ShouldSave" ) ); } );
			ForEachPrefetched( batch,
				[ & ]( UObject* object )
				{
					if( IsOpen( object->GetClass() ) )
					{
						// An undecided object takes its place in Saved right away, so the order of
						// the batch is kept. Add returns its index, which makes Open an ascending
						// list.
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
		// Copies the runs between refused objects. With Saved = A B C D and Open = 1, 3, index 1
		// appends A; if B refuses, Begin becomes 2. Index 3 appends C; if D accepts, Begin stays
		// at 3, and the append after the loop adds D. The result is A C D.
		int32 Begin = 0;
		for( const int32 Index : Batch.Open )
		{
			Saved.Append( Batch.Saved.GetData() + Begin, Index - Begin );
			Begin = IKRSaveInterface::Execute_ShouldSave( Batch.Saved[ Index ] ) ? Index : Index + 1;
		}
		// Adds what is left after the last open object, which is the whole batch if none was open.
		Saved.Append( Batch.Saved.GetData() + Begin, Batch.Saved.Num() - Begin );
	}
	return Saved;
}

FSaveEvents::FSaveEvents( TConstArrayView<UObject*> objects )
	: mBatches( ForEachBatch( objects,
		  []( TConstArrayView<UObject*> batch )
		  {
			  TPerClass Events( &FindSaveEvents );
			  TArray<FReceiver> Receivers;
			  ForEachPrefetched( batch,
				  [ & ]( UObject* object )
				  {
					  if( const ESaveEvents OfClass = Events( object->GetClass() ); HasSaveEvents( object, OfClass ) )
					  {
						  // A null Native sends the call through Execute_. Cast also yields null
						  // where only a Blueprint implements the interface, and such an object
						  // takes the same way.
						  Receivers.Add( { object, OfClass == ESaveEvents::Content ? nullptr : Cast<IKRSaveInterface>( object ) } );
					  }
				  } );
			  return Receivers;
		  } ) )
{}

void FSaveEvents::Call( void ( IKRSaveInterface::*native )( int32, int32 ), void ( *execute )( UObject*, int32, int32 ) ) const
{
	const int32 GameVersion = FEngineVersion::Current().GetChangelist();
	// Receivers are fetched into the cache this many entries early. With 20 of them, index 0
	// fetches entry 16 and index 3 the last one, entry 19. A null Native does no harm, since a
	// prefetch is only a hint to the processor.
	constexpr int32 Ahead = 16;
	for( const TArray<FReceiver>& Receivers : mBatches )
	{
		for( int32 Index = 0; Index < Receivers.Num(); ++Index )
		{
			if( Index + Ahead < Receivers.Num() )
			{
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

// A pointer to a virtual member function still reaches the override of the object's own class.
// Both arguments must name the same event, because each receiver uses just one of them.
void FSaveEvents::CallPreSaveGame() const { Call( &IKRSaveInterface::PreSaveGame_Implementation, &IKRSaveInterface::Execute_PreSaveGame ); }

void FSaveEvents::CallPostSaveGame() const { Call( &IKRSaveInterface::PostSaveGame_Implementation, &IKRSaveInterface::Execute_PostSaveGame ); }
