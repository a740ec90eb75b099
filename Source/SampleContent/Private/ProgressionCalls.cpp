/*
 * Carries a player's progression requests to the server: choosing, paying and launching a
 * milestone, printing coupons and buying from the shop. Each server function tests the request
 * before it acts, and drops an unfit one without an answer. IsOffered is the shared test for
 * schematics. GetActiveMilestone applies it to the current one, so paying and launching both stop
 * when that is no longer available.
 */
#include "ProgressionCalls.h"

#include "Algo/AllOf.h"
#include "Buildables/KRBuildableResourceSink.h"
#include "Buildables/KRBuildableResourceSinkShop.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRSchematicManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( ProgressionCalls )

void UProgressionCalls::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Sent only with the initial replication, so later changes do not reach clients.
	DOREPLIFETIME_CONDITION( UProgressionCalls, mForceNetField_UProgressionCalls, COND_InitialOnly );
}

bool UProgressionCalls::IsOffered( TSubclassOf<UKRSchematic> schematic ) const
{
	return schematic && UKRSchematic::GetSchematicState( schematic, GetWorld() ) == ESchematicState::ESS_Available
		&& UKRSchematic::CanGiveAccessToSchematic( schematic, GetWorld() );
}

TSubclassOf<UKRSchematic> UProgressionCalls::GetActiveMilestone() const
{
	const TSubclassOf<UKRSchematic> Milestone = AKRSchematicManager::Get( GetWorld() )->GetActiveSchematic();
	return IsOffered( Milestone ) ? Milestone : nullptr;
}

void UProgressionCalls::Server_ChooseMilestone_Implementation( TSubclassOf<UKRSchematic> milestone )
{
	// EST_Custom stands for a refused schematic here, because it fails the type test below.
	const ESchematicType Type = IsOffered( milestone ) ? UKRSchematic::GetType( milestone ) : ESchematicType::EST_Custom;
	if( Type == ESchematicType::EST_Milestone || Type == ESchematicType::EST_Tutorial )
	{
		AKRSchematicManager::Get( GetWorld() )->SetActiveSchematic( milestone );
	}
}

void UProgressionCalls::Server_PayMilestone_Implementation( FItemAmount amount )
{
	const AKRCharacterPlayer* const Character = GetOwnerPlayerCharacter();
	const TSubclassOf<UKRSchematic> Milestone = GetActiveMilestone();
	if( !Character || !Milestone || !amount.ItemClass )
	{
		return;
	}
	AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	// Due points into this array, which must therefore outlive it.
	const TArray<FItemAmount> Remaining = Schematics->GetRemainingCostFor( Milestone );
	const FItemAmount* const Due = Remaining.FindByPredicate( [ & ]( const FItemAmount& entry ) { return entry.ItemClass == amount.ItemClass; } );

	// Pays no more than is offered, still owed and carried: with 50 offered, 30 owed and 20
	// carried, it takes 20. An item that the milestone does not need gives 0, and nothing is
	// removed.
	amount.Amount = FMath::Min3( amount.Amount, Due ? Due->Amount : 0, Character->GetInventory()->GetNumItems( amount.ItemClass ) );
	if( amount.Amount > 0 )
	{
		Character->GetInventory()->Remove( amount.ItemClass, amount.Amount );
		Schematics->PayOffOnSchematic( Milestone, { amount } );
	}
}

void UProgressionCalls::Server_LaunchMilestone_Implementation()
{
	AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	if( GetActiveMilestone() && Schematics->IsShipAtTradingPost() )
	{
		Schematics->LaunchShip( GetOwnerPlayerCharacter() );
	}
}

void UProgressionCalls::Server_PrintCoupons_Implementation( AKRBuildableResourceSink* sink, int32 numCoupons )
{
	if( IsInPlay( sink ) )
	{
		sink->ClaimCoupons( numCoupons );
	}
}

void UProgressionCalls::Server_Buy_Implementation( AKRBuildableResourceSinkShop* shop, const TArray<TSubclassOf<UKRSchematic>>& schematics )
{
	const AKRCharacterPlayer* const Character = GetOwnerPlayerCharacter();
	const auto IsOnSale = [ this ]( TSubclassOf<UKRSchematic> schematic )
	{ return IsOffered( schematic ) && UKRSchematic::GetType( schematic ) == ESchematicType::EST_ResourceSink; };
	// One schematic that is not on sale refuses the whole purchase. The length is tested before
	// the entries, so an overlong list is not walked. An empty list passes the test.
	if( IsInPlay( shop ) && Character && schematics.Num() <= MaxEntriesPerPurchase && Algo::AllOf( schematics, IsOnSale ) )
	{
		shop->PurchaseResourceSinkSchematics( Character->GetInventory(), schematics );
	}
}
