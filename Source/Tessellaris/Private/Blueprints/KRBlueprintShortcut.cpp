#include "Blueprints/KRBlueprintShortcut.h"

#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintShortcut )

void UKRBlueprintShortcut::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRBlueprintShortcut, mBlueprintName );
}

void UKRBlueprintShortcut::SetBlueprintName( const FString& blueprintName, bool silent )
{
	mBlueprintName = blueprintName;
	NotifyValueSet( silent );
}

bool UKRBlueprintShortcut::IsSame_Implementation( UKRHotbarShortcut* other ) const
{
	return Super::IsSame_Implementation( other ) && CastChecked<UKRBlueprintShortcut>( other )->mBlueprintName == mBlueprintName;
}
