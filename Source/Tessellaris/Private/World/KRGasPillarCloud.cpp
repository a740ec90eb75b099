/*
 * Shows one long-range gas effect for a group of pillars and thins it out as they are destroyed.
 * The server records the location of each destroyed pillar in a replicated list.
 * UpdateNiagaraSystems derives the remaining locations from it and passes them to a single Niagara
 * component, which significance activates and deactivates. When no location remains, the effect is
 * destroyed.
 */
#include "World/KRGasPillarCloud.h"

#include "Algo/AnyOf.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Net/UnrealNetwork.h"
#include "NiagaraComponent.h"
#include "NiagaraDataInterfaceArrayFunctionLibrary.h"
#include "NiagaraFunctionLibrary.h"
#include "NiagaraSystem.h"
#include "TimerManager.h"
#include "World/KRGasPillar.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGasPillarCloud )

/** Returns whether two locations belong to the same pillar. */
static bool IsSamePillar( const FVector& a, const FVector& b )
{
	// Comparing squares avoids a root: 150 units apart gives 22500, below 40000, so it is the same
	// pillar, while exactly 200 apart is not.
	constexpr double MaxDistance = 200.0;
	return FVector::DistSquared( a, b ) < MaxDistance * MaxDistance;
}

AKRGasPillarCloud::AKRGasPillarCloud() { PrimaryActorTick.bCanEverTick = false; }

void AKRGasPillarCloud::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRGasPillarCloud, mRemovedWorldLocations );
}

void AKRGasPillarCloud::BeginPlay()
{
	Super::BeginPlay();
	if( GetNetMode() != NM_DedicatedServer )
	{
		UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
		UpdateNiagaraSystems();
	}
}

void AKRGasPillarCloud::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	Super::EndPlay( endPlayReason );
	// The component was spawned with automatic destruction off, so it has to be removed
	// explicitly.
	DestroyEffect();
}

void AKRGasPillarCloud::GainedSignificance_Implementation()
{
	// Remembered even without a component, because UpdateNiagaraSystems reads it when it creates
	// one later.
	mIsSignificant = true;
	if( mNiagaraComponent )
	{
		mNiagaraComponent->Activate( true );
	}
}

void AKRGasPillarCloud::LostSignificance_Implementation()
{
	mIsSignificant = false;
	if( mNiagaraComponent )
	{
		mNiagaraComponent->Deactivate();
	}
}

void AKRGasPillarCloud::NotifyGasPillarDestroyed( const AKRGasPillar* pillar )
{
	if( !HasAuthority() || !pillar )
	{
		return;
	}
	for( const FVector& Location : mProximityPillarWorldLocations )
	{
		// The pillar is matched with a tolerance, but the cloud's own location is what gets
		// stored. That is why the exact Contains finds it again if the same pillar reports twice.
		if( !IsSamePillar( Location, pillar->GetEffectLocation() ) || mRemovedWorldLocations.Contains( Location ) )
		{
			continue;
		}
		mRemovedWorldLocations.Add( Location );
		ForceNetUpdate();
		// Several pillars lost in one frame share a single refresh on the next tick.
		if( !mHasPendingRefreshOfSystems && !IsActorBeingDestroyed() )
		{
			mHasPendingRefreshOfSystems = true;
			GetWorldTimerManager().SetTimerForNextTick( this, &AKRGasPillarCloud::UpdateNiagaraSystems );
		}
	}
}

void AKRGasPillarCloud::CalculateRemainingPillarLocations()
{
	mRemainingRelevantWorldLocations.Reset();
	for( const FVector& Location : mProximityPillarWorldLocations )
	{
		if( !Algo::AnyOf( mRemovedWorldLocations, [ & ]( const FVector& removed ) { return IsSamePillar( Location, removed ); } ) )
		{
			mRemainingRelevantWorldLocations.Add( Location );
		}
	}
}

void AKRGasPillarCloud::UpdateNiagaraSystems()
{
	// Cleared first, so that a removal from now on can schedule another refresh.
	mHasPendingRefreshOfSystems = false;
	CalculateRemainingPillarLocations();
	if( mRemainingRelevantWorldLocations.IsEmpty() )
	{
		DestroyEffect();
		OnAllLocationsRemoved();
		return;
	}
	if( !mNiagaraComponent )
	{
		// Spawned inactive and without automatic destruction, so that significance decides when it
		// runs and it survives being deactivated.
		mNiagaraComponent = UNiagaraFunctionLibrary::SpawnSystemAtLocation(
			this, mLongRangeNiagaraSystem, GetActorLocation(), FRotator::ZeroRotator, FVector::OneVector, false, false, ENCPoolMethod::None, false );
		if( !mNiagaraComponent )
		{
			return;
		}
		// Keeps Niagara's own scalability culling from interfering with that decision.
		mNiagaraComponent->SetAllowScalability( false );
		if( mIsSignificant )
		{
			mNiagaraComponent->Activate();
		}
	}

	TArray<FVector> LocalLocations;
	for( const FVector& Location : mRemainingRelevantWorldLocations )
	{
		// The offset is added in the actor's local space. For an unrotated, unscaled actor at
		// (1000, 0, 0), the location (1200, 0, 50) with an offset of 100 becomes (200, 0, 150).
		LocalLocations.Add( GetActorTransform().InverseTransformPosition( Location ) + FVector::UpVector * mGlobalEffectZOffset );
	}
	UNiagaraDataInterfaceArrayFunctionLibrary::SetNiagaraArrayVector( mNiagaraComponent, TEXT( "GasCloudLocations" ), LocalLocations );
	mNiagaraComponent->SetVariableFloat( TEXT( "NumPillarsInRegion" ), static_cast<float>( LocalLocations.Num() ) );
}

void AKRGasPillarCloud::DestroyEffect()
{
	if( mNiagaraComponent )
	{
		mNiagaraComponent->DestroyInstance();
		mNiagaraComponent = nullptr;
	}
}
