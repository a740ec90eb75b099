/*
 * Holds the random rolls for loot and the static getters through which other code reads the
 * properties of an item class. A getter looks up the descriptor of the class, reads a member or
 * asks an instance method, and returns a fixed fallback when the lookup fails. Stack sizes are
 * worked out on first request and cached in the descriptor. Some getters also load soft references
 * or fill in the input names of the current player.
 */
#include "Resources/KRItemDescriptor.h"

#include "Engine/Engine.h"
#include "Engine/StaticMesh.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "HAL/PlatformAtomics.h"
#include "Input/KRInputLibrary.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Map/KRScannableDetails.h"
#include "Materials/MaterialInterface.h"
#include "Math/RandomStream.h"
#include "Progression/KRSchematic.h"
#include "Resources/DescriptorAccess.h"
#include "Resources/KRCategory.h"
#include "Resources/KRQuickSwitchGroup.h"
#include "Resources/KRResourceSettings.h"
#include "Save/KRCustomVersions.h"
#include "UI/KRInventorySettingsWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRItemDescriptor )

// Culture invariant, so the text is the same in every language and is not gathered for
// translation.
static FText NotAvailable() { return FText::AsCultureInvariant( TEXT( "N/A" ) ); }

// ---------------------------------------------------------------------------------------------------------------------
// Loot

int32 FItemDrop::GetRandomItemAmount( uint32 seed ) const
{
	// A reversed range is not swapped: it yields Min whatever the seed.
	if( NumItems.Max < NumItems.Min )
	{
		return NumItems.Min;
	}
	// The stream is built anew from the seed, so the same seed and range give the same amount on
	// each call.
	const float Fraction = FRandomStream( int32( seed ) ).GetFraction();
	// The fraction is at least 0 and below 1, so the added 1 is what makes Max reachable. For 2 to
	// 5 the width is 4, and a fraction of 0.8 gives 3.2, cut to 3, so the result is 5. The width
	// is computed in 64 bits because Max - Min + 1 can exceed an int32.
	return NumItems.Min + FMath::TruncToInt32( Fraction * float( int64( NumItems.Max ) - NumItems.Min + 1 ) );
}

// With the strict comparison a chance of 0 never drops and a chance of 1 always does.
// GetRandomItemAmount draws the same first fraction from the same seed, so the two rolls are
// linked if they share one: a chance of 0.5 with a range of 1 to 4 would then drop only 1 or 2.
bool FItemDropWithChance::ShouldDrop( uint32 seed ) const { return DropChance > FRandomStream( int32( seed ) ).GetFraction(); }

// ---------------------------------------------------------------------------------------------------------------------
// What every item has

void UKRItemDescriptor::PostInitProperties()
{
	Super::PostInitProperties();
	// A class starts with the values of its parent, but must not inherit its cached stack size.
	mCachedStackSize = INDEX_NONE;
}

void UKRItemDescriptor::Serialize( FArchive& ar )
{
	// Registering the custom version with the archive before the properties are serialized lets
	// saved data carry it, so that loading code can tell which version it reads.
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
	Super::Serialize( ar );
}

EResourceForm UKRItemDescriptor::GetForm( TSubclassOf<UKRItemDescriptor> inClass )
{
	// A missing class has the form RF_INVALID, which IsFluidForm rejects, so IsFluidItem returns
	// false for it.
	return ReadDescriptor( inClass, &UKRItemDescriptor::mForm, EResourceForm::RF_INVALID, TEXT( "KRItemDescriptor::GetForm" ) );
}

EGasType UKRItemDescriptor::GetGasType( TSubclassOf<UKRItemDescriptor> inClass )
{
	// The fallback is an ordinary gas type, so the result alone does not tell whether the class
	// was missing or whether the item is a gas at all.
	return ReadDescriptor( inClass, &UKRItemDescriptor::mGasType, EGasType::GT_NORMAL, TEXT( "KRItemDescriptor::GetGasType" ) );
}

float UKRItemDescriptor::GetEnergyValue( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mEnergyValue, 0.f, TEXT( "KRItemDescriptor::GetEnergyValue" ) );
}

float UKRItemDescriptor::GetRadioactiveDecay( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mRadioactiveDecay, 0.f, TEXT( "KRItemDescriptor::GetRadioactiveDecay" ) );
}

int32 UKRItemDescriptor::GetStackSize( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetStackSize" ) );
	if( !Item )
	{
		return INDEX_NONE;
	}
	// INDEX_NONE means not computed yet. Relaxed access is enough: threads that meet here at once
	// compute the size from the same setting, and no other data is published through this value.
	int32 StackSize = FPlatformAtomics::AtomicRead_Relaxed( &Item->mCachedStackSize );
	if( StackSize == INDEX_NONE )
	{
		// If the settings yield INDEX_NONE, the cache still looks empty after the store, so the
		// next call asks again. Once a real size is stored, a changed setting has no effect here
		// until the cache is reset.
		StackSize = GetDefault<UKRResourceSettings>()->GetStackSizeFromEnum( Item->mStackSize );
		UE_CLOG( StackSize == INDEX_NONE, LogGame, VeryVerbose, TEXT( "KRItemDescriptor::GetStackSize: class was nullptr." ) );
		FPlatformAtomics::AtomicStore_Relaxed( &Item->mCachedStackSize, StackSize );
	}
	return StackSize;
}

float UKRItemDescriptor::GetStackSizeConverted( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetStackSizeConverted" ) );
	// The form of the item decides how the raw stack size is converted. A missing class returns -1
	// and skips the conversion, so callers should test for a negative value.
	return Item ? UKRInventoryLibrary::GetAmountConvertedByForm( GetStackSize( inClass ), Item->mForm ) : -1.f;
}

bool UKRItemDescriptor::CanBeDiscarded( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mCanBeDiscarded, false, TEXT( "KRItemDescriptor::CanBeDiscarded" ) );
}

bool UKRItemDescriptor::RememberPickUp( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mRememberPickUp, false, TEXT( "KRItemDescriptor::RememberPickUp" ) );
}

bool UKRItemDescriptor::IsAlienItem( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mIsAlienItem, false, TEXT( "KRItemDescriptor::IsAlienItem" ) );
}

bool UKRItemDescriptor::CanItemBePickedup( TSubclassOf<UKRItemDescriptor> inClass )
{
	// The result of the lookup is passed on even when it is null, so the overload that takes an
	// instance has to accept null.
	return CanItemBePickedup( FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::CanItemBePickedup" ) ) );
}

bool UKRItemDescriptor::NeedsPickupMapMarker( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mNeedsPickUpMarker, false, TEXT( "KRItemDescriptor::NeedsPickupMapMarker" ) );
}

TArray<FCompatibleItemDescriptors> UKRItemDescriptor::GetCompatibleItemDescriptors( TSubclassOf<UKRItemDescriptor> inClass )
{
	// Returned by value, and empty for a missing class.
	return ReadDescriptor( inClass, &UKRItemDescriptor::mCompatibleItemDescriptors, {}, TEXT( "KRItemDescriptor::GetCompatibleItemDescriptors" ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Names and looks

FText UKRItemDescriptor::GetItemName( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetItemName" ) );
	// Asks GetItemNameInternal instead of reading mDisplayName, because a building descriptor
	// takes its name from its buildable there.
	return Item ? Item->GetItemNameInternal() : NotAvailable();
}

FText UKRItemDescriptor::GetItemDescription( TSubclassOf<UKRItemDescriptor> inClass )
{
	// Without an engine the lookup gets a null class and ends in the same early return as a
	// missing item. This is what allows GEngine to be used unchecked further down.
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>(
		GEngine ? inClass.Get() : nullptr, TEXT( "KRItemDescriptor::GetItemDescription" ) );
	if( !Item )
	{
		return NotAvailable();
	}
	// There is no play world outside a running game, and there may be no player controller yet.
	// The description is then returned with its input action names left unreplaced.
	const UWorld* const World = GEngine->GetCurrentPlayWorld();
	APlayerController* const Player = World ? World->GetFirstPlayerController() : nullptr;
	const FText Description = Item->GetItemDescriptionInternal();
	// The replacement depends on the player's bindings, so the text should be fetched again after
	// those change rather than kept.
	return Player ? UKRInputLibrary::FormatStringWithInputActionNames( Player, Description, true ) : Description;
}

FText UKRItemDescriptor::GetAbbreviatedDisplayName( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mAbbreviatedDisplayName, NotAvailable(), TEXT( "KRItemDescriptor::GetAbbreviatedDisplayName" ) );
}

UTexture2D* UKRItemDescriptor::GetSmallIcon( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetSmallIcon" ) );
	return Item ? Item->Internal_GetBigIcon() : nullptr;
}

UTexture2D* UKRItemDescriptor::GetBigIcon( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetBigIcon" ) );
	return Item ? Item->Internal_GetBigIcon() : nullptr;
}

UMaterialInterface* UKRItemDescriptor::GetCrosshairMaterial( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetCrosshairMaterial" ) );
	// The material is a soft reference. If it is not in memory, this call blocks until it is
	// loaded, so it does not belong in code that runs each frame. An unset reference gives null.
	return Item ? Item->mCrosshairMaterial.LoadSynchronous() : nullptr;
}

UStaticMesh* UKRItemDescriptor::GetItemMesh( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetItemMesh" ) );
	if( !Item )
	{
		return nullptr;
	}
	// An item without a conveyor mesh of its own is shown with the default mesh from the settings.
	// Only a missing class skips that fallback.
	return Item->mConveyorMesh ? Item->mConveyorMesh.Get() : GetDefault<UKRResourceSettings>()->GetDefaultItemMesh();
}

void UKRItemDescriptor::GetDescriptorStatBars( TSubclassOf<UKRItemDescriptor> inClass, TArray<FDescriptorStatBar>& out_DescriptorStatBars )
{
	if( const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetDescriptorStatBars" ) ) )
	{
		// The bars are added behind what the array already holds. The caller must empty it first
		// if it wants the bars of this item alone.
		out_DescriptorStatBars.Append( Item->mDescriptorStatBars );
	}
}

void UKRItemDescriptor::GetInventorySettingsWidget(
	TSubclassOf<UKRItemDescriptor> inClass, TSubclassOf<UKRInventorySettingsWidget>& out_InventorySettingsWidget )
{
	if( const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetInventorySettingsWidget" ) ) )
	{
		// Written only when the item is found. For a missing class the caller keeps the value it
		// passed in, so it should start out with null.
		out_InventorySettingsWidget = Item->mInventorySettingsWidget;
	}
}

FColor UKRItemDescriptor::GetFluidColor( TSubclassOf<UKRItemDescriptor> inClass )
{
	// The fallback has zero alpha as well, so it is fully transparent and not just black.
	return ReadDescriptor( inClass, &UKRItemDescriptor::mFluidColor, FColor( 0, 0, 0, 0 ), TEXT( "KRItemDescriptor::GetFluidColor" ) );
}

FLinearColor UKRItemDescriptor::GetFluidColorLinear( TSubclassOf<UKRItemDescriptor> inClass )
{
	// FLinearColor's constructor converts from sRGB, so the numbers are not merely divided by 255:
	// a red of 128 becomes about 0.216, not 0.502. Alpha is only scaled.
	return FLinearColor( ReadDescriptor( inClass, &UKRItemDescriptor::mFluidColor, FColor( 0, 0, 0, 0 ), TEXT( "KRItemDescriptor::GetFluidColorLinear" ) ) );
}

FColor UKRItemDescriptor::GetGasColor( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mGasColor, FColor( 0, 0, 0, 0 ), TEXT( "KRItemDescriptor::GetGasColor" ) );
}

FLinearColor UKRItemDescriptor::GetGasColorLinear( TSubclassOf<UKRItemDescriptor> inClass )
{
	// Converted from sRGB in the same way as in GetFluidColorLinear.
	return FLinearColor( ReadDescriptor( inClass, &UKRItemDescriptor::mGasColor, FColor( 0, 0, 0, 0 ), TEXT( "KRItemDescriptor::GetGasColorLinear" ) ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Order in menus

TSubclassOf<UKRCategory> UKRItemDescriptor::GetCategory( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mCategory, nullptr, TEXT( "KRItemDescriptor::GetCategory" ) );
}

void UKRItemDescriptor::GetSubCategories( TSubclassOf<UKRItemDescriptor> inClass, TArray<TSubclassOf<UKRCategory>>& out_subCategories )
{
	if( const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor, EMissingClass::Warns>( inClass, TEXT( "KRItemDescriptor::GetSubCategories" ) ) )
	{
		// Appends like GetDescriptorStatBars, so calls for several items collect their categories
		// in one array, duplicates included.
		out_subCategories.Append( Item->mSubCategories );
	}
}

TArray<TSubclassOf<UKRCategory>> UKRItemDescriptor::GetSubCategoriesOfClass(
	TSubclassOf<UKRItemDescriptor> inClass, TSubclassOf<UKRCategory> outputCategoryClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor, EMissingClass::Warns>(
		inClass, TEXT( "KRItemDescriptor::GetSubCategoriesOfClass" ) );
	// A null category class matches nothing. It does not mean that all subcategories are wanted.
	if( !Item || !outputCategoryClass )
	{
		return {};
	}
	// IsChildOf is also true for the class itself, so both outputCategoryClass and what derives
	// from it are kept, in their original order. Empty entries in the list are skipped before they
	// are dereferenced.
	return Item->mSubCategories.FilterByPredicate(
		[ outputCategoryClass ]( const TSubclassOf<UKRCategory>& category ) { return category && category->IsChildOf( outputCategoryClass ); } );
}

TSubclassOf<UKRQuickSwitchGroup> UKRItemDescriptor::GetQuickSwitchGroup( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRItemDescriptor::mQuickSwitchGroup, nullptr, TEXT( "KRItemDescriptor::GetQuickSwitchGroup" ) );
}

float UKRItemDescriptor::GetMenuPriority( TSubclassOf<UKRItemDescriptor> inClass )
{
	// The fallback of 0 is an ordinary priority, so a missing class is not placed at the end by
	// it.
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRItemDescriptor::mMenuPriority, 0.f, TEXT( "KRItemDescriptor::GetMenuPriority" ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Scanners

TSubclassOf<AActor> UKRItemDescriptor::GetClassToScanFor( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetClassToScanFor" ) );
	// A soft class reference like the crosshair material: the first call may block while the class
	// is loaded.
	return Item ? Item->mClassToScanFor.LoadSynchronous() : nullptr;
}

TSubclassOf<UKRScannableDetails> UKRItemDescriptor::GetCustomScannableDetails( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mCustomScannableDetails, nullptr, TEXT( "KRItemDescriptor::GetCustomScannableDetails" ) );
}

EScannableActorType UKRItemDescriptor::GetScannableActorType( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mScannableType, EScannableActorType::RTWOT_Default, TEXT( "KRItemDescriptor::GetScannableActorType" ) );
}

TSubclassOf<UKRSchematic> UKRItemDescriptor::GetRequiredSchematicToScan( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mRequiredSchematicToScan, nullptr, TEXT( "KRItemDescriptor::GetRequiredSchematicToScan" ) );
}

FText UKRItemDescriptor::GetScannerDisplayText( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRItemDescriptor* const Item = FindDescriptor<UKRItemDescriptor>( inClass, TEXT( "KRItemDescriptor::GetScannerDisplayText" ) );
	if( !Item )
	{
		// A missing class gives an empty text here, unlike the N/A of GetItemName.
		return FText();
	}
	// The flag decides, not whether the scanner text is filled in. An override that is switched on
	// with an empty text shows an empty text.
	return Item->mShouldOverrideScannerDisplayText ? Item->mScannerDisplayText : Item->GetItemNameInternal();
}

FColor UKRItemDescriptor::GetScannerLightColor( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRItemDescriptor::mScannerLightColor, FColor( 0, 0, 0, 0 ), TEXT( "KRItemDescriptor::GetScannerLightColor" ) );
}
