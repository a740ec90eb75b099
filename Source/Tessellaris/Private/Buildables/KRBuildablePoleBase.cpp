#include "Buildables/KRBuildablePoleBase.h"

#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePoleBase )

void AKRBuildablePoleBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DISABLE_REPLICATED_PROPERTY( AKRBuildable, mCustomizationData );
}
