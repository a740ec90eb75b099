/*
 * Keeps the building colour slots, the light colours, the default swatch of each buildable group
 * and the colour presets, and pushes both kinds of slot colours into the buildable subsystem. A
 * write on the server changes the array and then calls the OnRep handler by hand, because a rep
 * notify in C++ does not run by itself on the machine that writes; clients reach the same handler
 * through replication. The two repair functions fit loaded arrays to the configured defaults and
 * run after a load.
 */
#include "KRGameState.h"

#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRCustomizationRecipe.h"
#include "GameFramework/PlayerController.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"
#include "Player/KRFactoryCustomizationShortcut.h"
#include "Player/KRPlayerState.h"
#include "Power/KRBuildableLightSettings.h"

namespace
{
	bool IsCustomColorSwatch( UClass* swatch )
	{
		return UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( swatch ) == UKRFactoryCustomizationDescriptor_Swatch::CustomColorID;
	}

	// Compares the class pointers exactly, so a subclass of a listed group does not match. The
	// result is INDEX_NONE if no entry has this group, and the first entry if several do.
	int32 FindSwatchGroupEntry( const TArray<FSwatchGroupData>& entries, const UClass* group )
	{
		return entries.IndexOfByPredicate( [ group ]( const FSwatchGroupData& entry ) { return entry.SwatchGroup.Get() == group; } );
	}

	// An index past the end reads the last slot: with 16 slots, index 40 gives slot 15. An empty
	// array gives a default slot. The index must not be negative, which holds for the callers, as
	// they pass a uint8.
	FFactoryCustomizationColorSlot GetColorSlotOrLast( const TArray<FFactoryCustomizationColorSlot>& slots, int32 index )
	{
		return slots.IsEmpty() ? FFactoryCustomizationColorSlot() : slots[ FMath::Min( index, slots.Num() - 1 ) ];
	}
}

void AKRGameState::SetupColorSlots_Data( const TArray<FFactoryCustomizationColorSlot>& colorSlots )
{
	// Only the first call on the server takes effect. A later one would overwrite colours that
	// have been changed since.
	if( HasAuthority() && !mColorSlotsInitialized )
	{
		mBuildingColorSlots_Data = colorSlots;
		mColorSlotsInitialized = true;
	}
}

void AKRGameState::Server_SetBuildingColorDataForSlot_Implementation( uint8 slotIdx, FFactoryCustomizationColorSlot colorData )
{
	// Asks for replication ahead of the usual update interval, so that the other players see the
	// new colour soon.
	ForceNetUpdate();
	// An index outside the array, or a primary or secondary colour with a NaN or infinite
	// component, leaves the slots as they were.
	if( mBuildingColorSlots_Data.IsValidIndex( slotIdx ) && AreNumbersFinite( colorData.PrimaryColor, colorData.SecondaryColor ) )
	{
		mBuildingColorSlots_Data[ slotIdx ] = colorData;
	}
	// Runs after a rejected request too. The handler forwards only slots that differ from those of
	// the subsystem, so the extra call costs no more than the comparisons.
	OnRep_BuildingColorSlot_Data();
}

/** Tells the first player's active hotbar that the shortcuts for the swatch of a colour slot look different now. */
static void RefreshSwatchShortcuts( const UWorld& world, int32 colorSlot )
{
	// Each link of this chain can be missing, for instance while the player state has not arrived
	// yet. Hotbar is then null and the condition of the loop ends it before the first round.
	const APlayerController* const Controller = world.GetFirstPlayerController();
	const AKRPlayerState* const Player = Controller ? Controller->GetPlayerState<AKRPlayerState>() : nullptr;
	UKRPlayerHotbar* const Hotbar = Player ? Player->GetActiveHotbar() : nullptr;
	for( int32 Index = 0; Hotbar && Index < Hotbar->GetNumShortcuts(); ++Index )
	{
		// The cast gives null for a shortcut of another kind. Swatch then stays null too, and the
		// shortcut is passed over.
		UKRFactoryCustomizationShortcut* const Shortcut = Cast<UKRFactoryCustomizationShortcut>( Hotbar->GetShortcutAtIndex( Index ) );
		const TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> Swatch = Shortcut
			? UKRCustomizationRecipe::GetCustomizationDescriptor( Shortcut->GetCustomizationRecipe() ).Get()
			: nullptr;
		// Swatches are handled as classes, so the ID is read from the class default object and no
		// instance is needed.
		if( Swatch && Swatch.GetDefaultObject()->ID == colorSlot )
		{
			Hotbar->OnShortcutChanged( Shortcut );
		}
	}
}

// Compares each slot with the copy in the subsystem and forwards the differences only, so that
// unchanged slots cause neither an update nor a refresh of the hotbar.
void AKRGameState::OnRep_BuildingColorSlot_Data()
{
	AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() );
	if( !Buildables )
	{
		return;
	}

	// The subsystem takes the slot index as a uint8, which reaches from 0 to 255. Without the
	// limit, index 256 would wrap to 0 and overwrite the first slot.
	const int32 NumSlots = FMath::Min( mBuildingColorSlots_Data.Num(), MAX_uint8 + 1 );
	for( int32 Index = 0; Index < NumSlots; ++Index )
	{
		if( mBuildingColorSlots_Data[ Index ] != Buildables->GetColorSlot_Data( uint8( Index ) ) )
		{
			Buildables->SetColorSlot_Data( uint8( Index ), mBuildingColorSlots_Data[ Index ] );
			RefreshSwatchShortcuts( *GetWorld(), Index );
		}
	}
}

// Stricter than the two getters for linear colours below: an index outside the array gives a
// warning and a default slot here, where those fall back to the last slot.
FFactoryCustomizationColorSlot AKRGameState::GetBuildingColorDataForSlot( uint8 slot ) const
{
	if( !mBuildingColorSlots_Data.IsValidIndex( slot ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "GetBuildingColorDataForSlot was called BEFORE colors were initialized!" ) );
		return FFactoryCustomizationColorSlot();
	}
	return mBuildingColorSlots_Data[ slot ];
}

FLinearColor AKRGameState::GetBuildingColorPrimary_Linear( uint8 slot ) const { return GetColorSlotOrLast( mBuildingColorSlots_Data, slot ).PrimaryColor; }

FLinearColor AKRGameState::GetBuildingColorSecondary_Linear( uint8 slot ) const { return GetColorSlotOrLast( mBuildingColorSlots_Data, slot ).SecondaryColor; }

// Asks what would be refunded for a paint that consists of this swatch alone. If the list is not
// empty, the swatch has a price.
static bool HasSwatchPrice( UWorld* world, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch )
{
	FFactoryCustomizationData Paint;
	Paint.SwatchDesc = swatch;
	return !FFactoryCustomizationData::GetCustomizationRefunds( world, Paint, nullptr, nullptr ).IsEmpty();
}

// The checks form one chain, and the first that applies ends the call, so a refused swatch leaves
// the old default in place. A group without an entry is ignored without a message, as no entry is
// added here.
void AKRGameState::SetDefaultSwatchForBuildableGroup( TSubclassOf<UKRSwatchGroup> swatchGroup, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch )
{
	if( !swatch )
	{
		UE_LOG( LogGame, Warning, TEXT( "Attempting to set swatch to default SwatchGroup to NULLPTR" ) );
	}
	else if( IsCustomColorSwatch( swatch ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed to set color swatch for buildable group. Custom Swatch is invalid for this." ) );
	}
	else if( HasSwatchPrice( GetWorld(), swatch ) )
	{
		// New buildings would get it for nothing, and each would refund it when it is dismantled.
		UE_LOG( LogGame, Warning, TEXT( "Swatch %s has a price, so it cannot be the default of a buildable group." ), *swatch->GetName() );
	}
	else if( const int32 Index = FindSwatchGroupEntry( mSwatchGroupDatum, swatchGroup ); Index != INDEX_NONE )
	{
		mSwatchGroupDatum[ Index ].Swatch = swatch;
	}
}

// A null group gives a warning but still returns the swatch of the standard group. A group without
// an entry, or an entry without a swatch, gives null.
TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> AKRGameState::GetCurrentSwatchForSwatchGroup( TSubclassOf<UKRSwatchGroup> swatchGroup ) const
{
	const int32 Index = FindSwatchGroupEntry( mSwatchGroupDatum, swatchGroup ? swatchGroup.Get() : UKRSwatchGroup_Standard::StaticClass() );
	UClass* const Swatch = Index != INDEX_NONE ? mSwatchGroupDatum[ Index ].Swatch.Get() : nullptr;
	if( !swatchGroup )
	{
		UE_LOG( LogGame, Warning, TEXT( "Get Current Swatch for Group called with Null Group!" ) );
	}
	else if( !Swatch )
	{
		UE_LOG(
			LogGame, Warning, TEXT( "AKRGameState::GetCurrentSwatchForSwatchGroup didn't find a swatch for group %s" ), *GetFullNameSafe( swatchGroup.Get() ) );
	}
	return Swatch;
}

// Neither the name nor the colour is compared with the present entries, so the same preset can be
// in the list twice.
void AKRGameState::AddPlayerColorPreset( FText presetName, FLinearColor color )
{
	if( HasAuthority() )
	{
		FGlobalColorPreset& Preset = mPlayerGlobalColorPresets.AddDefaulted_GetRef();
		Preset.PresetName = MoveTemp( presetName );
		Preset.Color = color;
	}
}

// The presets behind the removed one move down. After index 1 is removed, the preset that was at 2
// is at 1, so an index read before the call may point to another preset.
void AKRGameState::RemovePlayerColorPresetAtIndex( int32 index )
{
	if( HasAuthority() && mPlayerGlobalColorPresets.IsValidIndex( index ) )
	{
		mPlayerGlobalColorPresets.RemoveAt( index );
	}
}

void AKRGameState::Server_SetBuildableLightColorSlot_Implementation( uint8 slotIdx, FLinearColor color )
{
	// Unlike with the building colours, a rejected request ends here and the handler is not
	// called.
	if( mBuildableLightColorSlots.IsValidIndex( slotIdx ) && AreNumbersFinite( color ) )
	{
		mBuildableLightColorSlots[ slotIdx ] = color;
		OnRep_BuildableLightColorSlots();
	}
}

void AKRGameState::OnRep_BuildableLightColorSlots()
{
	if( AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Buildables->BuildableLightColorSlotsUpdated( mBuildableLightColorSlots );
	}
}

// The defaults set the number of slots and the present colours fill them from the front. With 7
// defaults and 5 saved colours, slots 0 to 4 keep the saved ones and 5 and 6 get defaults; with 9
// saved colours, the last two are dropped.
void AKRGameState::RepairLightColorSlots()
{
	TArray<FLinearColor> Slots = GetDefault<UKRBuildableLightSettings>()->mDefaultColorSlots;
	for( int32 Index = 0; Index < FMath::Min( Slots.Num(), mBuildableLightColorSlots.Num() ); ++Index )
	{
		Slots[ Index ] = mBuildableLightColorSlots[ Index ];
	}
	mBuildableLightColorSlots = MoveTemp( Slots );
	OnRep_BuildableLightColorSlots();
}

// Gives each entry a group first and looks at its swatch afterwards, so that a swatch which has
// just come from the fallback data is checked as well. Without the buildable subsystem nothing is
// changed.
void AKRGameState::RepairSwatchGroups()
{
	const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() );
	if( !Buildables )
	{
		return;
	}

	// The list grows to the length of the fallback data but does not shrink. With 2 entries and 3
	// fallbacks, a third entry with a null group is added, which the loop then fills. With 4
	// entries and 3 fallbacks, the last entry has no fallback.
	mSwatchGroupDatum.SetNum( FMath::Max( mSwatchGroupDatum.Num(), mSwatchGroupFallbackDatum.Num() ) );
	for( int32 Index = 0; Index < mSwatchGroupDatum.Num(); ++Index )
	{
		FSwatchGroupData& Entry = mSwatchGroupDatum[ Index ];
		const bool HasFallback = mSwatchGroupFallbackDatum.IsValidIndex( Index );
		if( !Entry.SwatchGroup && HasFallback )
		{
			UE_LOG( LogGame, Warning, TEXT( "GAMESTATE POSTLOAD: NULL Swatch group found at index %i. Initializing to Fallback Data." ), Index );
			// Replaces the whole entry, since a swatch without its group says nothing about where
			// it belongs.
			Entry = mSwatchGroupFallbackDatum[ Index ];
		}
		else if( !Entry.SwatchGroup )
		{
			UE_LOG( LogGame, Warning,
				TEXT(
					"GAMESTATE POSTLOAD: NULL Swatch group found at index %i. FallbackData Invalid: Initializing to Default Swatch. This should not happen." ),
				Index );
			Entry.SwatchGroup = UKRSwatchGroup_Standard::StaticClass();
			Entry.Swatch = Buildables->GetFirstSwatch();
		}

		const bool IsCustom = IsCustomColorSwatch( Entry.Swatch );
		UE_CLOG( HasFallback && IsCustom, LogGame, Log, TEXT( "Falling back swatch group. Group %s was using custom swatch which is bad." ),
			*GetNameSafe( Entry.SwatchGroup.Get() ) );
		if( HasFallback && ( IsCustom || !Entry.Swatch ) ) // A swatch is also null when its class has left the content.
		{
			Entry.Swatch = mSwatchGroupFallbackDatum[ Index ].Swatch;
		}
	}
}
