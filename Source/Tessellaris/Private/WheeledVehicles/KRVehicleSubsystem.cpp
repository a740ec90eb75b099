#include "WheeledVehicles/KRVehicleSubsystem.h"

#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRVehicleSubsystem)

AKRVehicleSubsystem* AKRVehicleSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mVehicleSubsystem ); }

AKRVehicleSubsystem* AKRVehicleSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mVehicleSubsystem );
}

void AKRVehicleSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRVehicleSubsystem, mWheeledVehicles );
	DOREPLIFETIME( AKRVehicleSubsystem, mSavedPaths );
}

void AKRVehicleSubsystem::AddVehicle( AKRVehicle* vehicle )
{
	check( vehicle );
	mVehicles.Add( vehicle );
}

void AKRVehicleSubsystem::AddWheeledVehicle( AKRWheeledVehicleInfo* info )
{
	if( HasAuthority() )
	{
		check( info );
		mWheeledVehicles.Add( info );
	}
}

void AKRVehicleSubsystem::RemoveWheeledVehicle( AKRWheeledVehicleInfo* info )
{
	if( HasAuthority() )
	{
		mWheeledVehicles.Remove( info );
	}
}

void AKRVehicleSubsystem::Tick( float deltaTime )
{
	if( HasAuthority() )
	{
		// TODO(WheeledVehicles): wait until all loaded target points have registered, keep the vehicles simulated until then, and assign their targets.
		mHasInitializedTargets = true;
		TickVehicleSimulation();
	}
}

void AKRVehicleSubsystem::TickVehicleSimulation()
{
	for( int32 Left = FMath::Min( mMaxVehicleIterationsPerTick, mVehicles.Num() ); Left > 0 && !mVehicles.IsEmpty(); --Left )
	{
		mSimulationIndex = ( mSimulationIndex + 1 ) % mVehicles.Num();
		AKRVehicle* const Vehicle = mVehicles[ mSimulationIndex ];
		if( !IsValid( Vehicle ) || Vehicle->GetIsDismantled() )
		{
			continue;
		}
		const float DistanceSq = FindClosestPlayerSq( Vehicle );
		if( AKRWheeledVehicle* const Wheeled = Cast<AKRWheeledVehicle>( Vehicle ) )
		{
			Wheeled->mClosestPlayerDistanceSq = DistanceSq;
		}
		Vehicle->SetSimulated( DistanceSq > FMath::Square( GetEffectiveSimulationDistance( Vehicle ) ) );
	}
}

float AKRVehicleSubsystem::FindClosestPlayerSq( const AKRVehicle* vehicle ) const
{
	float ClosestSq = 0x1p86f;
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		if( const APlayerController* const Player = It->Get(); Player && IsValid( Player->GetPawn() ) )
		{
			FVector Eyes;
			FRotator View;
			Player->GetActorEyesViewPoint( Eyes, View );
			ClosestSq = FMath::Min( ClosestSq, float( FVector::DistSquared( Eyes, vehicle->GetVehicleRealActorLocation() ) ) );
		}
	}
	return ClosestSq;
}

float AKRVehicleSubsystem::GetEffectiveSimulationDistance( const AKRVehicle* vehicle )
{
	constexpr float Margin = 1000.f;
	return vehicle->GetSimulationDistance() + ( vehicle->IsSimulated() ? 0.f : Margin );
}

void AKRVehicleSubsystem::AddDockingStation( AKRBuildableDockingStation* station ) { mDockingStations.Add( station ); }
void AKRVehicleSubsystem::RemoveDockingStation( AKRBuildableDockingStation* station ) { mDockingStations.Remove( station ); }
void AKRVehicleSubsystem::AddTargetList( AKRDrivingTargetList* targetList ) { mTargetLists.Add( targetList ); }
void AKRVehicleSubsystem::RemoveTargetList( AKRDrivingTargetList* targetList ) { mTargetLists.Remove( targetList ); }
void AKRVehicleSubsystem::AddLoadedTargetPoint( AKRTargetPoint* target ) { mLoadedTargetPoints.Add( target ); }
void AKRVehicleSubsystem::AddTargetPoint( AKRTargetPoint* target ) { mTargetPoints.Add( target ); }

// TODO(WheeledVehicles): paths, saved paths and deadlocks.
void AKRVehicleSubsystem::RemoveTargetPoint( AKRTargetPoint* target, bool updateList ) { mTargetPoints.Remove( target ); }
void AKRVehicleSubsystem::FindTargetPointsInBox( const FTransform& center, const FVector& extent, TArray<AKRTargetPoint*>& out_targets ) const {}
void AKRVehicleSubsystem::UpdateTargetList( AKRDrivingTargetList* targetList ) {}
void AKRVehicleSubsystem::UpdateTargetPoints() {}
void AKRVehicleSubsystem::InvalidateTargetList( AKRDrivingTargetList* targetList ) {}
float AKRVehicleSubsystem::CalculateStraightDistanceFromPrevious( AKRTargetPoint* target ) const { return 0.f; }
void AKRVehicleSubsystem::SaveWheeledVehiclePath( const FString& name, AKRWheeledVehicleInfo* info ) {}
void AKRVehicleSubsystem::UnsaveWheeledVehiclePath( AKRSavedWheeledVehiclePath* savedPath ) {}
void AKRVehicleSubsystem::FindSavedWheeledVehiclePaths( const FString& filter, TSubclassOf<AKRWheeledVehicle> vehicleType, const AKRWheeledVehicleInfo* info,
	TArray<AKRSavedWheeledVehiclePath*>& out_savedPaths ) const
{}
bool AKRVehicleSubsystem::IsPathNameTaken( const FString& name ) const { return false; }
bool AKRVehicleSubsystem::IsWheeledVehiclePathInUse( const AKRDrivingTargetList* targetList, const AKRWheeledVehicleInfo* info ) const { return false; }
int32 AKRVehicleSubsystem::CalculateWheeledVehicleUserCount( const AKRDrivingTargetList* targetList ) const { return 0; }
void AKRVehicleSubsystem::CalculateWheeledVehiclePathStatus( const AKRDrivingTargetList* targetList, bool& out_isSaved, int32& out_numUsers ) const {}
void AKRVehicleSubsystem::FindVehiclesUsingPath( const AKRDrivingTargetList* targetList, TArray<AKRWheeledVehicleInfo*>& out_infos ) const {}
bool AKRVehicleSubsystem::TryToBeTheChosenWheeledVehicle( AKRWheeledVehicleInfo* info ) { return false; }
void AKRVehicleSubsystem::ResetBeingTheChosenWheeledVehicle( AKRWheeledVehicleInfo* info, bool makeHard ) {}
void AKRVehicleSubsystem::JoinDeadlock( int32 id, AKRWheeledVehicleInfo* info ) {}
void AKRVehicleSubsystem::RemoveDeadlock( int32 id ) {}
void AKRVehicleSubsystem::ResetAllDeadlocks() {}
