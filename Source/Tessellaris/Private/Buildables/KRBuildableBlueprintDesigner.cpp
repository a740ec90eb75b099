#include "Buildables/KRBuildableBlueprintDesigner.h"

#include "Components/BoxComponent.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableBlueprintDesigner )

void AKRBuildableBlueprintDesigner::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableBlueprintDesigner, mBuildables );
}
