/*
 * A hotbar shortcut that holds a replicated customization recipe and passes it to the character
 * for painting. Whether it is valid depends on the recipe manager, and whether it is active
 * depends on the build gun's current state. Both are worked out anew on each call, and
 * UpdateActiveShortcut in the base class turns a change of the active state into an event.
 */
#include "Player/KRFactoryCustomizationShortcut.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunPaint.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Factory/KRFactoryCustomization.h"
#include "Hologram/KRConstructDisqualifier.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipeManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactoryCustomizationShortcut )

void UKRFactoryCustomizationShortcut::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRFactoryCustomizationShortcut, mCustomizationRecipeToActivate );
}

void UKRFactoryCustomizationShortcut::SetCustomizationRecipe( TSubclassOf<UKRCustomizationRecipe> customization, bool silent )
{
	mCustomizationRecipeToActivate = customization;
	NotifyValueSet( silent );
}

UClass* UKRFactoryCustomizationShortcut::GetBoundClass() const { return mCustomizationRecipeToActivate; }

void UKRFactoryCustomizationShortcut::Execute_Implementation( AKRPlayerController* playerController )
{
	if( AKRCharacterPlayer* const Character = GetValidPlayerCharacter( playerController ) )
	{
		Character->HotKeyPaint( mCustomizationRecipeToActivate );
	}
}

bool UKRFactoryCustomizationShortcut::IsValidShortcut_Implementation( AKRPlayerController* playerController ) const
{
	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	// A recipe that is bound but not yet available makes the shortcut invalid without clearing the
	// binding, so it becomes valid as soon as the manager reports the recipe as available.
	return mCustomizationRecipeToActivate && Recipes && Recipes->IsCustomizationRecipeAvailable( mCustomizationRecipeToActivate );
}

bool UKRFactoryCustomizationShortcut::IsActive_Implementation( AKRPlayerController* playerController ) const
{
	const AKRBuildGun* const Gun = GetBuildGun( playerController );
	// The paint state is asked only while the gun is in it, so a recipe that is still selected
	// there does not count once the gun has changed to another state. A dead or missing character
	// yields no gun and thus false.
	const UKRBuildGunStatePaint* const PaintState = Gun && Gun->IsInState( EBuildGunState::BGS_PAINT ) ? Gun->GetPaintState() : nullptr;
	return PaintState && PaintState->IsRecipeActive( mCustomizationRecipeToActivate );
}

UTexture2D* UKRFactoryCustomizationShortcut::GetDisplayImage_Implementation() const
{
	// An empty descriptor, as for a shortcut without a usable recipe, gives no image.
	const TSubclassOf<UKRItemDescriptor> Descriptor = UKRCustomizationRecipe::GetCustomizationDescriptor( mCustomizationRecipeToActivate ).Get();
	return Descriptor ? UKRItemDescriptor::GetSmallIcon( Descriptor ) : nullptr;
}
