#include "WheeledVehicles/KRVehicleSubsystem.h"

#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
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
