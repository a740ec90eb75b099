#include "Buildables/KRBuildableRailroadStation.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Engine/Texture2D.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrainPlatformConnection.h"
#include "Railroad/KRTrainStationIdentifier.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRailroadStation )

AKRBuildableRailroadStation::AKRBuildableRailroadStation() { mFactoryTickFunction.bCanEverTick = true; }

void AKRBuildableRailroadStation::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableRailroadStation, mStationIdentifier );
}

void AKRBuildableRailroadStation::BeginPlay()
{
	Super::BeginPlay();
	if( AKRRailroadSubsystem* const Railroad = HasAuthority() ? AKRRailroadSubsystem::Get( GetWorld() ) : nullptr )
	{
		Railroad->AddTrainStation( this );
	}
	OnNameChanged();
}

void AKRBuildableRailroadStation::Destroyed()
{
	if( AKRRailroadSubsystem* const Railroad = HasAuthority() ? AKRRailroadSubsystem::Get( GetWorld() ) : nullptr )
	{
		Railroad->RemoveTrainStation( this );
	}
	Super::Destroyed();
}

void AKRBuildableRailroadStation::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( HasAuthority() && mDockingLocomotive )
	{
		mCurrentDockForDuration += dt;
	}
}

EProductionStatus AKRBuildableRailroadStation::GetProductionIndicatorStatus() const
{
	return HasPower() ? EProductionStatus::IS_PRODUCING : EProductionStatus::IS_ERROR;
}

void AKRBuildableRailroadStation::GetDismantleDisqualifiers_Implementation(
	TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const
{
	Super::GetDismantleDisqualifiers_Implementation( out_dismantleDisqualifiers, allSelectedActors );
	if( IsDocking() )
	{
		out_dismantleDisqualifiers.AddUnique( UKRDDRailroadStationDocking::StaticClass() );
	}
}

void AKRBuildableRailroadStation::SetupRailroadTrack()
{
	Super::SetupRailroadTrack();
	if( mRailroadTrack )
	{
		mRailroadTrack->GetConnection( 1 )->SetStation( this );
	}
}

UKRTrainPlatformConnection* AKRBuildableRailroadStation::GetStationOutputConnection() const
{
	UKRTrainPlatformConnection* Output = nullptr;
	for( UKRTrainPlatformConnection* const Connection : mPlatformConnections )
	{
		Output = Connection->GetConnectionType() == ETrainPlatformConnectionType::ETPC_Out ? Connection : Output;
	}
	return Output;
}

bool AKRBuildableRailroadStation::CanDock( const AKRLocomotive* locomotive ) const { return !IsValid( mDockingLocomotive ); }

bool AKRBuildableRailroadStation::StartDocking( AKRLocomotive* locomotive, float offset )
{
	check( locomotive );
	mCurrentDockForDuration = 0.f;
	// TODO(Railroad): pair the vehicles behind the locomotive with the platforms of the row. Until then no platform has a vehicle to serve.
	UE_LOG( LogRailroad, Log, TEXT( "%s::StartDocking, Skip docking to locomotive '%s'" ), *GetName(), *locomotive->GetName() );
	return false;
}
