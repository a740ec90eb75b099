/*
 * Carries game rule changes from a client to the server. On a client, the setters of
 * AKRGameRulesSubsystem call the Server_ functions, whose bodies below run on the server, look up
 * the subsystem there and call the setter of the same rule again. That second call has authority,
 * so it applies the change instead of sending it on, and the exchange ends after one hop.
 */
#include "KRGameRulesRemoteCallObject.h"

#include "KRGameRulesSubsystem.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameRulesRemoteCallObject )

void UKRGameRulesRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRGameRulesRemoteCallObject, mForceNetField_UKRGameRulesRemoteCallObject );
}

UKRGameRulesRemoteCallObject* UKRGameRulesRemoteCallObject::Get( UWorld* world ) { return GetOfFirstPlayer<UKRGameRulesRemoteCallObject>( world ); }

void UKRGameRulesRemoteCallObject::Server_SetNoUnlockCost_Implementation( bool enabled )
{
	// Without a subsystem in the server's world the request is dropped, and the caller gets no
	// answer.
	if( AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() ) )
	{
		Rules->SetNoUnlockCost( enabled );
	}
}

void UKRGameRulesRemoteCallObject::Server_SetNoPower_Implementation( bool enabled )
{
	if( AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() ) )
	{
		Rules->SetNoPower( enabled );
	}
}

// Takes no flag, unlike the switchable rules, because the setter behind it can only turn the rule
// on.
void UKRGameRulesRemoteCallObject::Server_UnlockAllMileStoneSchematics_Implementation()
{
	if( AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() ) )
	{
		Rules->UnlockAllMileStoneSchematics();
	}
}

void UKRGameRulesRemoteCallObject::Server_UnlockAllResearchSchematics_Implementation()
{
	if( AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() ) )
	{
		Rules->UnlockAllResearchSchematics();
	}
}

void UKRGameRulesRemoteCallObject::Server_UnlockAllResourceSinkSchematics_Implementation()
{
	if( AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() ) )
	{
		Rules->UnlockAllResourceSinkSchematics();
	}
}

void UKRGameRulesRemoteCallObject::Server_UnlockInstantAltRecipes_Implementation( bool enabled )
{
	if( AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() ) )
	{
		Rules->UnlockInstantAltRecipes( enabled );
	}
}

void UKRGameRulesRemoteCallObject::Server_SetGamePhase_Implementation( int32 gamePhase )
{
	if( AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() ) )
	{
		// The index is passed on as received. SetGamePhase pushes it to the settings only if the
		// phase manager accepts it.
		Rules->SetGamePhase( gamePhase );
	}
}

void UKRGameRulesRemoteCallObject::Server_SetArachnidCreaturesDisabled_Implementation( bool disabled )
{
	if( AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() ) )
	{
		Rules->SetArachnidCreaturesDisabled( disabled );
	}
}
