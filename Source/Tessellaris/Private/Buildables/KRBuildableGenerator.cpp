/*
 * Adapts the factory's production cycle to buildings that make power. Start, stop and tick are
 * passed on to power versions, which content may override; flags set in the constructor choose
 * between the script event and a direct call of the native version. Each tick then works out the
 * load from the power info and replicates it when it changes.
 */
#include "Buildables/KRBuildableGenerator.h"

#include "Inventory/KRInventoryComponent.h"
#include "Power/KRPowerInfoComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableGenerator )

// Registration and dirty marking both use this name, so it must match the name of the member.
static const FName GeneratorLoadName( TEXT( "mLoadPercentage" ) );

AKRBuildableGenerator::AKRBuildableGenerator()
{
	static const FName CanStartPowerName( TEXT( "CanStartPowerProduction" ) );
	static const FName StartPowerName( TEXT( "Factory_StartPowerProduction" ) );
	static const FName StopPowerName( TEXT( "Factory_StopPowerProduction" ) );
	static const FName TickPowerName( TEXT( "Factory_TickPowerProduction" ) );
	mHasScriptCanStartPower = IsAnsweredByContent( CanStartPowerName );
	mHasScriptStartPower = IsAnsweredByContent( StartPowerName );
	mHasScriptStopPower = IsAnsweredByContent( StopPowerName );
	mHasScriptTickPower = IsAnsweredByContent( TickPowerName );

	mCanEverMonitorProductivity = true;
	mInteractionRegisterPlayerWithCircuit = true;
}

void AKRBuildableGenerator::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), GeneratorLoadName );
}

bool AKRBuildableGenerator::CanProduce_Implementation() const
{
	return !mIsProductionPaused && IsReadyToGenerate() && mPowerInfo && !mPowerInfo->IsFuseTriggered();
}

// Being ready to generate counts as having power, so a generator can start on a dead circuit.
bool AKRBuildableGenerator::Factory_HasPower() const { return Super::Factory_HasPower() || IsReadyToGenerate(); }

EProductionStatus AKRBuildableGenerator::GetProductionIndicatorStatus() const
{
	const bool IsFused = mPowerInfo && mPowerInfo->IsConnected() && mPowerInfo->IsFuseTriggered();
	if( !IsFused && IsProducing() )
	{
		return mInventoryPotential && !mInventoryPotential->IsEmpty() ? EProductionStatus::IS_PRODUCING_WITH_CRYSTAL : EProductionStatus::IS_PRODUCING;
	}
	// A blown fuse also ends up here, even while producing, and shows standby as long as the
	// generator is ready. Without a connection the fuse is ignored.
	return IsReadyToGenerate() ? EProductionStatus::IS_STANDBY : EProductionStatus::IS_ERROR;
}

void AKRBuildableGenerator::Factory_StartProducing()
{
	Super::Factory_StartProducing();
	mHasScriptStartPower ? Factory_StartPowerProduction() : Factory_StartPowerProduction_Implementation();
}

void AKRBuildableGenerator::Factory_StopProducing()
{
	Super::Factory_StopProducing();
	mHasScriptStopPower ? Factory_StopPowerProduction() : Factory_StopPowerProduction_Implementation();
}

void AKRBuildableGenerator::Factory_TickProducing( float dt )
{
	if( !mPowerInfo )
	{
		return;
	}
	// Comes before the load is worked out, so that capacity changed in this tick is already
	// included.
	mHasScriptTickPower ? Factory_TickPowerProduction( dt ) : Factory_TickPowerProduction_Implementation( dt );

	const float Offered = mPowerInfo->GetDynamicProductionCapacity() + mPowerInfo->GetBaseProduction();
	const float Taken = mPowerInfo->GetRegulatedDynamicProduction() + mPowerInfo->GetBaseProduction();
	// Base production counts on both sides: a base of 10, a capacity of 30 and a regulated 20 give
	// 30 / 40 = 0.75. A generator that offers nothing has a load of 0.
	const float Load = Offered > 0.f ? Taken / Offered : 0.f;
	if( Load != mLoadPercentage )
	{
		mLoadPercentage = Load;
		mPropertyReplicator.MarkPropertyDirty( GeneratorLoadName );
	}
}
