#include "Player/KRPlayerState.h"

#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRPlayerState)

void AKRPlayerState::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPlayerState, mPlayerColorData );
	DOREPLIFETIME( AKRPlayerState, mPlayerRules );
}

void AKRPlayerState::SetPlayerColorData( const FPlayerColorData& newColorData )
{
	mPlayerColorData = newColorData;
	OnRep_PlayerColorData();
}

void AKRPlayerState::OnRep_PlayerColorData() { mOnColorDataUpdated.Broadcast( this ); }
