/*
 * Manages the colour slots, shows customization previews and brings the slots of older saves up to
 * date. SetColorSlot_Data stores a slot, refreshes the lightweights at once and raises a flag. A
 * later Tick answers the flag with a snapshot of all buildables and vehicles and repaints them in
 * portions, so a new colour spreads over several frames. Previews are kept in a list and end when
 * the object's stored customization is applied again. After a load, the slots are migrated first,
 * then filled up from the class defaults, then given to the game state.
 */
#include "Factory/KRBuildableSubsystem.h"

#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Rendering/KRColoredInstanceManager.h"
#include "WheeledVehicles/KRVehicle.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"

bool GCheatBuildableTickDisabled = false;

namespace
{
	// The save versions that changed how colour slots are stored.
	constexpr int32 SaveVersionWithLinearColors = 23;
	constexpr int32 SaveVersionWithColorSlotData = 26;
	constexpr int32 SaveVersionWithFinishSlots = 44;

	/** Saves from before SaveVersionWithFinishSlots take the slots from this one onward from the class defaults. */
	constexpr int32 FirstFinishSlot = 19;

	// Buildables and vehicles each get this number, so one frame handles up to 300 actors.
	constexpr int32 NumRecoloursPerFrame = 150;

	bool IsGoneForRecolouring( const AActor* actor )
	{
		const AKRBuildable* const Buildable = Cast<AKRBuildable>( actor );
		// A dismantled buildable can still be a valid actor, so it needs a test of its own.
		return !IsValid( actor ) || ( Buildable && Buildable->GetIsDismantled() );
	}

	/** Repaints the next actors of a snapshot. Returns true when none are left. */
	bool RecolourNextActors( const TArray<TWeakObjectPtr<AActor>>& actors, int32& nextIndex, const AKRGameState* gameState )
	{
		// The caller keeps nextIndex between calls. With 400 actors, three calls handle 0 to 149,
		// 150 to 299 and 300 to 399, and the third returns true. Actors that are skipped use up a
		// place in the portion as well.
		for( const int32 End = FMath::Min( nextIndex + NumRecoloursPerFrame, actors.Num() ); nextIndex < End; ++nextIndex )
		{
			AActor* const Actor = actors[ nextIndex ].Get();
			IKRColorInterface* const Colorable = IsGoneForRecolouring( Actor ) ? nullptr : Cast<IKRColorInterface>( Actor );
			if( Colorable && IKRColorInterface::Execute_GetCanBeColored( Actor ) )
			{
				FFactoryCustomizationData Data = Colorable->GetCustomizationData_Native();
				Data.Initialize( gameState );
				Colorable->SetCustomizationData_Native( Data, false );
			}
		}
		return nextIndex == actors.Num();
	}

	// Weak pointers let an actor be destroyed between two frames of the sweep: it then reads as
	// null and is skipped. The copy also keeps the index right when the source list changes.
	template<class ActorRange> TArray<TWeakObjectPtr<AActor>> TakeRecolourSnapshot( const ActorRange& actors )
	{
		TArray<TWeakObjectPtr<AActor>> Snapshot;
		Snapshot.Reserve( actors.Num() );
		for( AActor* const Actor : actors )
		{
			Snapshot.Emplace( Actor );
		}
		return Snapshot;
	}

	/** Shows an object's stored customization again, including its skin. */
	void RestoreOwnCustomization( IKRColorInterface& object )
	{
		FFactoryCustomizationData Data = object.GetCustomizationData_Native();
		Data.NeedsSkinUpdate = true;
		object.ApplyCustomizationData_Native( Data );
	}

	// Gives null for a null object and for one that isn't an actor, so the preview methods ignore
	// both.
	AActor* GetColorableActor( IKRColorInterface* object ) { return object ? Cast<AActor>( object->_getUObject() ) : nullptr; }
}

FFactoryCustomizationColorSlot AKRBuildableSubsystem::GetColorSlot_Data( uint8 index ) const
{
	// An index outside the list reads slot 0: with 20 slots, index 25 gives slot 0. An empty list
	// gives a default-constructed slot.
	return mColorSlots_Data.IsEmpty() ? FFactoryCustomizationColorSlot() : mColorSlots_Data[ mColorSlots_Data.IsValidIndex( index ) ? index : 0 ];
}

// Refuses an index outside the list, where the getter would fall back to slot 0. The new colour
// must be stored before the lightweights are refreshed and the listeners are told, or they would
// read the old one.
void AKRBuildableSubsystem::SetColorSlot_Data( uint8 index, FFactoryCustomizationColorSlot color )
{
	if( !mColorSlots_Data.IsValidIndex( index ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed To Set primary Slot! Invalid index: [%i]" ), int32( index ) );
		return;
	}

	mColorSlotsChanged = true;
	mColorSlots_Data[ index ] = color;
	if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		Lightweights->RefreshAllInstanceCustomization();
	}
	mOnColorIndexChanged.Broadcast( index );
}

FLinearColor AKRBuildableSubsystem::GetBuildableLightColorSlot( int32 index ) const
{
	return mBuildableLightColorSlots.IsValidIndex( index ) ? mBuildableLightColorSlots[ index ] : FLinearColor::Black;
}

void AKRBuildableSubsystem::BuildableLightColorSlotsUpdated( const TArray<FLinearColor>& colorSlots )
{
	// Stored first, because each light source is handed the member and listeners may read it
	// through GetBuildableLightColorSlot.
	mBuildableLightColorSlots = colorSlots;
	for( AKRBuildableLightSource* LightSource : mLightSources )
	{
		LightSource->OnLightColorSlotsUpdated( mBuildableLightColorSlots );
	}
	mOnBuildableLightColorSlotsUpdated.Broadcast();
}

TSubclassOf<UKRFactoryCustomizationCollection> AKRBuildableSubsystem::GetCollectionForCustomizationClass(
	TSubclassOf<UKRFactoryCustomizationDescriptor> descClass ) const
{
	for( const TSubclassOf<UKRFactoryCustomizationCollection>& Collection : mCustomizationCollectionClasses )
	{
		// The class must match exactly, so a collection for a parent class isn't found. The first
		// match wins, and empty entries are skipped before their default object is read.
		if( Collection && Collection.GetDefaultObject()->mCustomizationClass == descClass )
		{
			return Collection;
		}
	}
	return nullptr;
}

TConstArrayView<TSubclassOf<UKRFactoryCustomizationDescriptor>> AKRBuildableSubsystem::GetSwatchCollection() const
{
	const UKRFactoryCustomizationCollection* const Collection =
		GetCollectionForCustomizationClass( UKRFactoryCustomizationDescriptor_Swatch::StaticClass() ).GetDefaultObject();
	if( !Collection )
	{
		return {};
	}
	// The view looks into the array of the collection's default object and copies nothing.
	return Collection->mCustomizations;
}

TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> AKRBuildableSubsystem::GetFirstSwatch() const
{
	const TConstArrayView<TSubclassOf<UKRFactoryCustomizationDescriptor>> Swatches = GetSwatchCollection();
	return Swatches.IsEmpty() ? nullptr : Swatches[ 0 ].Get();
}

void AKRBuildableSubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	// While this is off, a sweep only pauses: the flag, the snapshots and the indices stay, and it
	// goes on from there later.
	if( mFactoryOptimizationEnabled && !GCheatBuildableTickDisabled )
	{
		TickRecolourSweep();
	}
}

// Starts a sweep after a slot has changed and continues one that is under way. A change during a
// sweep starts it over with new snapshots, because the actors already done show the older colour.
// Without a vehicle subsystem the flag stays up, and the start waits until there is one.
void AKRBuildableSubsystem::TickRecolourSweep()
{
	if( const AKRVehicleSubsystem* const Vehicles = mColorSlotsChanged ? AKRVehicleSubsystem::Get( GetWorld() ) : nullptr )
	{
		mColorSlotsChanged = false;
		mRecolourSweepDone = false;
		mRecolourBuildableIndex = 0;
		mRecolourVehicleIndex = 0;
		mRecolourBuildables = TakeRecolourSnapshot( mBuildables );
		mRecolourVehicles = TakeRecolourSnapshot( Vehicles->GetVehicles() );
		for( const TPair<FName, TObjectPtr<UKRColoredInstanceManager>>& Entry : mColoredInstances )
		{
			Entry.Value->UpdateMaterialColors();
		}
	}
	if( mRecolourSweepDone )
	{
		return;
	}

	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	// Both results are taken before they are combined. Calling the functions inside the condition
	// would hold the vehicles back until all buildables are done.
	const bool AreBuildablesDone = RecolourNextActors( mRecolourBuildables, mRecolourBuildableIndex, GameState );
	const bool AreVehiclesDone = RecolourNextActors( mRecolourVehicles, mRecolourVehicleIndex, GameState );
	if( AreBuildablesDone && AreVehiclesDone )
	{
		mRecolourSweepDone = true;
		mRecolourBuildables.Empty();
		mRecolourVehicles.Empty();
	}
}

void AKRBuildableSubsystem::ApplyCustomizationPreview( IKRColorInterface* object, const FFactoryCustomizationData& data )
{
	if( AActor* const Actor = GetColorableActor( object ) )
	{
		// The data is applied and not set, because clearing the preview relies on the object still
		// returning its own customization. AddUnique lets a preview be replaced by another without
		// a second entry.
		mPreviewingCustomizationsList.AddUnique( Actor );
		object->ApplyCustomizationData_Native( data );
	}
}

void AKRBuildableSubsystem::ClearCustomizationPreview( IKRColorInterface* object )
{
	// Only an object with a preview in the list is restored, so clearing it twice does no further
	// work.
	if( AActor* const Actor = GetColorableActor( object ); Actor && mPreviewingCustomizationsList.Remove( Actor ) > 0 )
	{
		RestoreOwnCustomization( *object );
	}
}

// Forgets the preview but leaves the object looking as it does. ClearAllCustomizationPreviews
// won't restore it afterwards either.
void AKRBuildableSubsystem::ClearCustomizationPreviewNoApply( IKRColorInterface* object )
{
	mPreviewingCustomizationsList.Remove( GetColorableActor( object ) );
}

void AKRBuildableSubsystem::ClearAllCustomizationPreviews()
{
	// The list is emptied before anything is restored, so a call that starts or clears a preview
	// meanwhile can't change the array being walked.
	const TArray<TObjectPtr<AActor>> Previews = MoveTemp( mPreviewingCustomizationsList );
	for( AActor* const Actor : Previews )
	{
		if( IKRColorInterface* const Colorable = IsValid( Actor ) ? Cast<IKRColorInterface>( Actor ) : nullptr )
		{
			RestoreOwnCustomization( *Colorable );
		}
	}
}

// Fills the old byte colour arrays, one row for each slot with the primary colour first. Slots
// beyond the nine rows get zero in all channels, alpha included.
void AKRBuildableSubsystem::SetLegacyColorSlotDefaults()
{
	static const FColor Defaults[][ 2 ] = {
		{ FColor( 255, 112, 39 ), FColor( 29, 34, 67 ) },
		{ FColor( 38, 100, 167 ), FColor( 86, 64, 31 ) },
		{ FColor( 204, 52, 19 ), FColor( 78, 80, 97 ) },
		{ FColor( 32, 33, 47 ), FColor( 61, 92, 75 ) },
		{ FColor( 190, 195, 206 ), FColor( 29, 34, 67 ) },
		{ FColor( 127, 186, 73 ), FColor( 29, 34, 67 ) },
		{ FColor( 255, 89, 202 ), FColor( 29, 34, 67 ) },
		{ FColor( 115, 223, 215 ), FColor( 29, 34, 67 ) },
		{ FColor( 125, 84, 26 ), FColor( 83, 88, 88 ) },
	};
	for( int32 Slot = 0; Slot < NumLegacyColorSlots; ++Slot )
	{
		const bool HasDefault = Slot < int32( UE_ARRAY_COUNT( Defaults ) );
		mColorSlotsPrimary[ Slot ] = HasDefault ? Defaults[ Slot ][ 0 ] : FColor( 0, 0, 0, 0 );
		mColorSlotsSecondary[ Slot ] = HasDefault ? Defaults[ Slot ][ 1 ] : FColor( 0, 0, 0, 0 );
	}
}

void AKRBuildableSubsystem::FillSwatchMigrationMap()
{
	for( const TSubclassOf<UKRFactoryCustomizationDescriptor>& Descriptor : GetSwatchCollection() )
	{
		// Going through the plain class makes the narrower TSubclassOf check it: a descriptor that
		// isn't a swatch reads as null and is left out.
		const TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> Swatch = Descriptor.Get();
		const int32 Slot = UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( Descriptor );
		// The first swatch with a given ID keeps the slot. A repeated call adds only what is
		// missing.
		if( Swatch && !mSlotToSwatchDescMigrationMap.Contains( Slot ) )
		{
			mSlotToSwatchDescMigrationMap.Add( Slot, Swatch );
		}
	}
}

TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> AKRBuildableSubsystem::GetMigrationSwatchForSlot( int32 slot )
{
	if( slot < 0 || slot >= NumLegacyColorSlots )
	{
		return nullptr;
	}
	// A building can be loaded without the subsystem, from a blueprint or from a save that has no record of the subsystem.
	if( mSlotToSwatchDescMigrationMap.IsEmpty() )
	{
		FillSwatchMigrationMap();
	}
	return mSlotToSwatchDescMigrationMap.FindRef( slot ); // The content may have dropped the swatch of a slot.
}

void AKRBuildableSubsystem::PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) { FillSwatchMigrationMap(); }

void AKRBuildableSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	if( !HasAuthority() )
	{
		return;
	}
	// Runs before the slots are counted below, so migrated slots count as loaded ones.
	MigrateLegacyColorSlots( saveVersion );

	AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	if( !GameState )
	{
		return;
	}

	const TArray<FFactoryCustomizationColorSlot>& Defaults = GetDefault<AKRBuildableSubsystem>( GetClass() )->mColorSlots_Data;
	const int32 NumLoaded = mColorSlots_Data.Num();
	// Say the defaults have 30 slots and the save has 24. From a version 40 save, slots 0 to 18
	// are kept and 19 to 29 come from the defaults. From version 44 on, all 24 are kept and only
	// 24 to 29 are filled in.
	const int32 NumKept = saveVersion < SaveVersionWithFinishSlots ? FMath::Min( NumLoaded, FirstFinishSlot ) : NumLoaded;
	// The list never shrinks here, so a save with more slots than the defaults keeps the extra
	// ones.
	mColorSlots_Data.SetNum( FMath::Max( NumLoaded, Defaults.Num() ) );
	for( int32 Slot = NumKept; Slot < Defaults.Num(); ++Slot )
	{
		mColorSlots_Data[ Slot ] = Defaults[ Slot ];
	}

	// The game state takes the slots only once, so this must happen before BeginPlay offers it any.
	GameState->SetupColorSlots_Data( mColorSlots_Data );
}

// The two steps build on each other. A save older than version 23 goes through both, from bytes to
// linear colours to slot data; one from 23 to 25 needs only the second, and later ones need
// neither.
void AKRBuildableSubsystem::MigrateLegacyColorSlots( int32 saveVersion )
{
	if( saveVersion < SaveVersionWithLinearColors )
	{
		UE_LOG( LogSave, Log, TEXT( "---- Migrating old FColors to new FLinearColor array ----" ) );
		mColorSlotsPrimary_Linear.Reset();
		mColorSlotsSecondary_Linear.Reset();
		for( int32 Slot = 0; Slot < NumLegacyColorSlots; ++Slot )
		{
			// This divides each channel by 255 without converting from sRGB, so 51 becomes 0.2.
			mColorSlotsPrimary_Linear.Add( mColorSlotsPrimary[ Slot ].ReinterpretAsLinear() );
			mColorSlotsSecondary_Linear.Add( mColorSlotsSecondary[ Slot ].ReinterpretAsLinear() );
		}
	}

	if( saveVersion < SaveVersionWithColorSlotData )
	{
		UE_LOG( LogSave, Log, TEXT( "---- Migrating ColorSlots to new CustomData structure array ----" ) );
		mColorSlots_Data.SetNum( FMath::Max( mColorSlots_Data.Num(), NumLegacyColorSlots ) );

		// A slot that the save has no colour for keeps its default.
		for( int32 Slot = 0; Slot < FMath::Min( mColorSlotsPrimary_Linear.Num(), NumLegacyColorSlots ); ++Slot )
		{
			mColorSlots_Data[ Slot ].PrimaryColor = mColorSlotsPrimary_Linear[ Slot ];
		}
		for( int32 Slot = 0; Slot < FMath::Min( mColorSlotsSecondary_Linear.Num(), NumLegacyColorSlots ); ++Slot )
		{
			mColorSlots_Data[ Slot ].SecondaryColor = mColorSlotsSecondary_Linear[ Slot ];
		}
	}
}
