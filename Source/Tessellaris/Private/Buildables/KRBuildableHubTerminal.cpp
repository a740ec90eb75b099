/*
 * Replicates mTradingPost, so that clients too can get from the terminal to its trading post.
 */
#include "Buildables/KRBuildableHubTerminal.h"

#include "Buildables/KRBuildableTradingPost.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableHubTerminal )

void AKRBuildableHubTerminal::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableHubTerminal, mTradingPost );
}
