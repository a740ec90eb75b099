/*
 * Keeps the player's choice of customization for the build gun: the active recipe, the descriptor
 * that belongs to it, the class filter and the pattern rotation. SetActiveRecipe is the main way
 * in. It resolves the recipe to a descriptor, which SetActiveCustomization stores under its kind
 * while it clears the other kinds. A client applies recipe and filter changes locally and also
 * sends them to the server, so both sides run the same code and must start from the same state.
 * The setters note real changes in mHitStatus and mCustomizationChanged, and the cost always comes
 * from the active recipe.
 */
#include "Equipment/KRBuildGunPaint.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunTargets.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Hologram/KRConstructDisqualifier.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputActionValue.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameplayTags.h"
#include "Materials/MaterialInterface.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildGunPaint )

static constexpr float PaintInstanceConverterRadius = 800.f;

/** Stores a descriptor, of which a class of another kind counts as null. Returns whether that has changed the active one. */
template<class DescriptorType> static bool ReplaceActiveDescriptor( TSubclassOf<DescriptorType>& active, TSubclassOf<DescriptorType> descriptor )
{
	const bool IsChanged = active.Get() != descriptor.Get();
	active = descriptor.Get();
	return IsChanged;
}

// --- Life cycle ---

void UKRBuildGunStatePaint::BeginState_Implementation()
{
	Super::BeginState_Implementation();

	// Nothing from an earlier use of the state may carry over, neither a target nor the verdict on
	// a hit.
	mHitStatus = {};
	mCustomizationChanged = false;
	mCurrentCustomizationTarget = nullptr;
	mCurrentlyAimedAtActor = nullptr;
	mLastAppliedActor = nullptr;
	StopRepeatingPrimaryFire();
	mInstanceConverterInstigator = KRBuildGunTargets::AddInstanceConverter( GetWorld(), PaintInstanceConverterRadius, FTransform::Identity );
}

void UKRBuildGunStatePaint::EndState_Implementation()
{
	// The filter lasts only as long as the state. The active recipe and descriptors are not
	// touched here.
	mCurrentCustomizeClassFilter = nullptr;
	StopRepeatingPrimaryFire();
	ReleaseTarget();
	// The subsystem is fetched only if a preview was shown, so leaving the state without one costs
	// nothing.
	if( AKRBuildableSubsystem* const Buildables = mHasShownPreview ? AKRBuildableSubsystem::Get( GetWorld() ) : nullptr )
	{
		Buildables->ClearAllCustomizationPreviews();
	}
	mHasShownPreview = false;
	KRBuildGunTargets::RemoveInstanceConverter( mInstanceConverterInstigator );

	Super::EndState_Implementation();
}

// --- The choice ---

void UKRBuildGunStatePaint::SetActiveRecipe( TSubclassOf<UKRCustomizationRecipe> customizationRecipe )
{
	// A null recipe is ignored and leaves the current choice in place.
	if( !customizationRecipe )
	{
		return;
	}
	// A client informs the server and then goes on to apply the recipe itself without waiting. On
	// the server this test fails, so the call made there does not send it again.
	if( !HasAuthority() )
	{
		Server_SetActiveRecipe( customizationRecipe );
	}

	mActiveRecipe = customizationRecipe;
	const TSubclassOf<UKRFactoryCustomizationDescriptor> Descriptor = UKRCustomizationRecipe::GetCustomizationDescriptor( customizationRecipe );
	SetActiveCustomization( Descriptor );
	if( !IsCustomizationActive( Descriptor ) )
	{
		// The recipe names no customization. The previous one must not stay active, or it would be applied at this recipe's price.
		ClearAllCustomizations();
	}
	GetBuildGun()->mOnRecipeChanged.Broadcast( customizationRecipe.Get() );
}

void UKRBuildGunStatePaint::Server_SetActiveRecipe_Implementation( TSubclassOf<UKRCustomizationRecipe> customizationRecipe )
{
	SetActiveRecipe( customizationRecipe );
}

void UKRBuildGunStatePaint::SetActiveCustomization( TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc )
{
	// The target is released before the descriptors change, while the old choice is still the
	// active one.
	ReleaseTarget();

	// Each of these is null unless the descriptor is of its kind.
	const TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> Swatch = customizationDesc.Get();
	const TSubclassOf<UKRFactoryCustomizationDescriptor_Pattern> Pattern = customizationDesc.Get();
	const TSubclassOf<UKRFactoryCustomizationDescriptor_Material> Material = customizationDesc.Get();
	const TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> Skin = customizationDesc.Get();
	// All four setters run with at most the matching kinds filled in, so choosing a pattern clears
	// an active swatch, material or skin. A descriptor of none of these kinds changes nothing
	// here, and SetActiveRecipe deals with that case.
	if( Swatch || Pattern || Material || Skin )
	{
		SetActiveSwatchDesc( Swatch );
		SetActivePatternDesc( Pattern );
		SetActiveMaterialDesc( Material );
		SetActiveSkinDesc( Skin );
	}
}

void UKRBuildGunStatePaint::SetActiveSwatchDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatchDesc )
{
	// Setting the descriptor that is already active has no effect: the hit status stays valid and
	// no event is sent. The other three setters follow the same rule.
	if( ReplaceActiveDescriptor( mActiveColorSwatch, swatchDesc ) )
	{
		// The slot is taken from the swatch's ID. When the swatch is cleared there is no default
		// object, and the slot keeps its last value.
		if( const UKRFactoryCustomizationDescriptor_Swatch* const Swatch = mActiveColorSwatch.GetDefaultObject() )
		{
			mActiveColorSlot = static_cast<uint8>( Swatch->ID );
		}
		mHitStatus.IsSwatchValid = false;
		mCustomizationChanged = true;
		OnSwatchDescriptorChanged( mActiveColorSwatch );
	}
}

void UKRBuildGunStatePaint::SetActivePatternDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Pattern> patternDesc )
{
	if( ReplaceActiveDescriptor( mActivePatternDesc, patternDesc ) )
	{
		mHitStatus.IsPatternValid = false;
		mCustomizationChanged = true;
		OnPatternDescriptorChanged( mActivePatternDesc );
	}
}

void UKRBuildGunStatePaint::SetActiveMaterialDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc )
{
	if( ReplaceActiveDescriptor( mActiveMaterialDesc, materialDesc ) )
	{
		// Unlike a swatch or a pattern, a new material or skin also discards the preview actor,
		// which was made for the previous one.
		DestroyPreviewActor();
		mHitStatus.IsMaterialValid = false;
		mCustomizationChanged = true;
		OnMaterialDescriptorChanged( mActiveMaterialDesc );
	}
}

void UKRBuildGunStatePaint::SetActiveSkinDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skinDesc )
{
	if( ReplaceActiveDescriptor( mActiveSkinDesc, skinDesc ) )
	{
		DestroyPreviewActor();
		mHitStatus.IsSkinValid = false;
		mCustomizationChanged = true;
		OnSkinDescriptorChanged( mActiveSkinDesc );
	}
}

void UKRBuildGunStatePaint::RemoveCustomization( TSubclassOf<UKRFactoryCustomizationDescriptor> customization )
{
	// A null customization can match a kind that has nothing active. The setter then sees no
	// change and does nothing, so no active descriptor is lost.
	const UClass* const Descriptor = customization.Get();
	if( Descriptor == mActiveColorSwatch.Get() )
	{
		SetActiveSwatchDesc( nullptr );
	}
	else if( Descriptor == mActivePatternDesc.Get() )
	{
		SetActivePatternDesc( nullptr );
	}
	else if( Descriptor == mActiveMaterialDesc.Get() )
	{
		SetActiveMaterialDesc( nullptr );
	}
	else if( Descriptor == mActiveSkinDesc.Get() )
	{
		SetActiveSkinDesc( nullptr );
	}
}

void UKRBuildGunStatePaint::ClearAllCustomizations()
{
	SetActiveSwatchDesc( nullptr );
	SetActivePatternDesc( nullptr );
	SetActiveMaterialDesc( nullptr );
	SetActiveSkinDesc( nullptr );
	// Set even if nothing was active and none of the setters reported a change.
	mCustomizationChanged = true;
}

bool UKRBuildGunStatePaint::IsCustomizationActive( TSubclassOf<UKRFactoryCustomizationDescriptor> customization ) const
{
	const UClass* const Descriptor = customization.Get();
	// Null has to be ruled out first, since it would equal any kind that is not set.
	// SetActiveRecipe relies on this to notice a recipe without a descriptor.
	return Descriptor
		&& ( Descriptor == mActiveColorSwatch.Get() || Descriptor == mActivePatternDesc.Get() || Descriptor == mActiveMaterialDesc.Get()
			|| Descriptor == mActiveSkinDesc.Get() );
}

// Without an active recipe the answer is false even for a null class, although the two would
// compare equal.
bool UKRBuildGunStatePaint::IsRecipeActive( TSubclassOf<UKRRecipe> inClass ) const { return mActiveRecipe && inClass.Get() == mActiveRecipe.Get(); }

// --- The cost ---

TArray<FItemAmount> UKRBuildGunStatePaint::GetCustomizationCost() const
{
	// The cost is empty when there is no recipe or when building is free.
	return mActiveRecipe && !IsBuildingFree() ? UKRRecipe::GetIngredients( mActiveRecipe.Get() ) : TArray<FItemAmount>();
}

bool UKRBuildGunStatePaint::CanAffordCustomization() const
{
	const UKRInventoryComponent* const Inventory = GetPlayerInventory();
	// A missing inventory means that the customization cannot be afforded.
	return Inventory && UKRInventoryLibrary::CanAffordWithCentralStorage( *Inventory, GetCustomizationCost() );
}

void UKRBuildGunStatePaint::ValidateCost()
{
	// The inventory is tested here as well, because CanAffordCustomization is also false without
	// one, and that must not show up as a lack of items.
	if( GetPlayerInventory() && !CanAffordCustomization() )
	{
		AddConstructDisqualifier( UKRCDUnaffordable::StaticClass() );
	}
}

// --- Input ---

void UKRBuildGunStatePaint::BindInputActions( UKREnhancedInputComponent* inputComponent )
{
	Super::BindInputActions( inputComponent );
	if( inputComponent )
	{
		inputComponent->BindActionByTag( FKRGameplayTags::Input.Equipment_BuildGun_PaintState_SetCustomizeFilter, ETriggerEvent::Triggered, this,
			&ThisClass::Input_SelectBuildingForCustomizeFilter );
	}
}

void UKRBuildGunStatePaint::SecondaryFire_Implementation()
{
	// The device is that of this machine, so a listen server must not judge a remote player by it.
	if( IsLocallyControlled() && UKRBlueprintFunctionLibrary::IsUsingController( this ) )
	{
		GetBuildGun()->GotoMenuState();
	}
}

// --- The class filter ---

void UKRBuildGunStatePaint::Input_SelectBuildingForCustomizeFilter( const FInputActionValue& actionValue )
{
	if( actionValue.Get<bool>() )
	{
		// Aiming at nothing passes null, which clears the filter.
		SetCustomizeClassFilter( mCurrentlyAimedAtActor );
	}
}

void UKRBuildGunStatePaint::SetCustomizeClassFilter( AActor* actorToFilter )
{
	// Only buildables and vehicles can serve as a filter. For any other actor the class becomes
	// null, which clears the filter just like a null actor.
	const bool CanBeFiltered = IsValid( actorToFilter ) && ( actorToFilter->IsA<AKRBuildable>() || actorToFilter->IsA<AKRVehicle>() );
	UClass* const Class = CanBeFiltered ? actorToFilter->GetClass() : nullptr;
	if( !HasAuthority() )
	{
		// The class is sent and not the actor, so the server compares the same value as the
		// client. The descriptor stays here because it only serves the local broadcast.
		Server_SetCustomizeClassFilter( Class );
	}
	Internal_SetCustomizeClassFilter( Class, KRBuildGunTargets::GetBuiltWithDescriptor( CanBeFiltered ? actorToFilter : nullptr ) );
}

void UKRBuildGunStatePaint::Server_SetCustomizeClassFilter_Implementation( TSubclassOf<AActor> actorToFilter )
{
	Internal_SetCustomizeClassFilter( actorToFilter, nullptr );
}

void UKRBuildGunStatePaint::Internal_SetCustomizeClassFilter( TSubclassOf<AActor> actorClass, TSubclassOf<UKRItemDescriptor> descriptor )
{
	// Clearing a filter that is not set would change nothing, so no broadcast is made.
	if( !actorClass && !mCurrentCustomizeClassFilter )
	{
		return;
	}
	// Choosing the active class again switches the filter off. With a wall as the filter, another
	// wall clears it, a floor replaces it, and null clears it too.
	mCurrentCustomizeClassFilter = actorClass == mCurrentCustomizeClassFilter ? nullptr : actorClass.Get();
	if( IsLocallyControlled() )
	{
		OnCustomizeFilterChanged.Broadcast( mCurrentCustomizeClassFilter, descriptor );
	}
}

bool UKRBuildGunStatePaint::PassesClassFilter( const AActor& actor ) const
{
	// Compares exact classes, so an actor of a derived class is refused. Without a filter every
	// actor passes.
	return !mCurrentCustomizeClassFilter || actor.GetClass() == mCurrentCustomizeClassFilter;
}

// --- The pattern rotation ---

void UKRBuildGunStatePaint::Scroll_Implementation( int32 delta )
{
	Super::Scroll_Implementation( delta );

	// Widened to 64 bits so that a large delta cannot overflow the sum before the range is
	// checked.
	int64 Rotation = static_cast<int64>( mPatternRotation ) + delta;
	if( Rotation > mPatternRotationSteps )
	{
		Rotation = 0;
	}
	else if( Rotation < 0 )
	{
		Rotation = mPatternRotationSteps - 1;
	}
	mPatternRotation = static_cast<uint8>( Rotation );
	mPatternRotationChanged = true;
	OnPatternRotationChanged( mPatternRotation );
}

uint8 UKRBuildGunStatePaint::AlignPatternRotationWithActor( AActor* actor, uint8 rotation ) const
{
	// Without an actor there is nothing to align with, and the rotation is returned unchanged.
	if( !actor )
	{
		return rotation;
	}
	const uint8 Aligned = GetRotationRelativeTo( *actor, rotation );
	UE_LOG( LogTemp, Log, TEXT( "%d" ), Aligned );
	return Aligned;
}

uint8 UKRBuildGunStatePaint::GetRotationRelativeTo( const AActor& actor, uint8 rotation ) const
{
	// An actor with the instance interface is asked for its transform, and that rotation is used
	// in place of the actor's own.
	const FRotator ActorRotation = actor.GetClass()->ImplementsInterface( UAbstractInstanceInterface::StaticClass() )
		? IAbstractInstanceInterface::Execute_GetLightweightInstanceActorTransform( &actor ).Rotator()
		: actor.GetActorRotation();
	// ClampAxis brings the yaw into the range from 0 up to but not including 360, so a yaw of -90
	// counts as 270.
	const float Yaw = static_cast<float>( FRotator::ClampAxis( ActorRotation.Yaw ) );
	return static_cast<uint8>( FMath::RoundToInt( FMath::Abs( rotation - mPatternRotationSteps * Yaw / 360.f ) ) );
}
