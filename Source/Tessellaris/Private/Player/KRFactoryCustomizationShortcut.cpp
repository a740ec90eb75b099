#include "Player/KRFactoryCustomizationShortcut.h"

#include "Factory/KRCustomizationRecipe.h"
#include "Net/UnrealNetwork.h"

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

bool UKRFactoryCustomizationShortcut::IsSame_Implementation( UKRHotbarShortcut* other ) const
{
	return Super::IsSame_Implementation( other )
		&& CastChecked<UKRFactoryCustomizationShortcut>( other )->mCustomizationRecipeToActivate == mCustomizationRecipeToActivate;
}

FString UKRFactoryCustomizationShortcut::DescribeShortcut_Implementation() const
{
	return FString::Printf( TEXT( "CustomizationRecipe '%s'" ), *GetPathNameSafe( mCustomizationRecipeToActivate.Get() ) );
}
