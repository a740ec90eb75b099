#include "Resources/KRResourceNodeBase.h"

#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRResourceNodeBase)

void AKRResourceNodeBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRResourceNodeBase, mIsOccupied );
}

void AKRResourceNodeBase::SetIsOccupied( bool occupied )
{
	if( mIsOccupied != occupied )
	{
		mIsOccupied = occupied;
		OnRep_IsOccupied();
		FlushNetDormancy();
	}
}
