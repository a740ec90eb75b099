/*
 * Animates the materials of a building for a set time and completes the throws of a build effect
 * after a short flight. The material effect collects its meshes before it starts, then each update
 * advances its elapsed time.
 */
#include "EffectContent.h"

#include "Buildables/KRBuildable.h"
#include "Components/MeshComponent.h"
#include "Factory/KRBuildEffectActor.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( EffectContent )

void UTimedMaterialEffect::PreStarted_Implementation()
{
	if( IsUsingInstanceData() )
	{
		return;
	}
	if( AKRBuildable* const Building = Cast<AKRBuildable>( GetOwner() ); Building && mCopiesInstances && Building->DoesContainLightweightInstances_Native() )
	{
		// The proxies must exist before the components are collected below, or they would be
		// missing from the effect.
		Building->CreateBuildEffectProxyComponents();
	}

	TArray<UMeshComponent*> Meshes;
	GetOwner()->GetComponents( Meshes );
	Meshes.RemoveAll( []( const UMeshComponent* mesh ) { return mesh->ComponentHasTag( TEXT( "BuildEffectIgnore" ) ); } );
	SetMeshes( Meshes );
}

void UTimedMaterialEffect::OnUpdate_Implementation( float deltaTime )
{
	mElapsed += deltaTime;
	// Stopping first also avoids a division by zero when the duration is zero.
	if( mElapsed >= GetDuration() )
	{
		Stop();
		return;
	}
	SetMaterialScalarParameterValue( TEXT( "Progress" ), mElapsed / GetDuration() );
}

void UBuildEffectEvents::ThrowItem(
	AKRBuildEffectActor* effect, const FTransform& SpawnLocation, FVector TargetLocation, float TargetExtent, TSubclassOf<UKRItemDescriptor> Item )
{
	constexpr float FlightTime = 0.25f;
	const auto Arrive = [ effect ]
	{
		effect->OnCostActorReachedTarget();
		effect->mCurrentMaterializeAmount += effect->mMaterializeAmountPerThrow;
	};
	FTimerHandle Flight;
	// The weak binding drops the arrival if the effect is destroyed during the flight.
	effect->GetWorldTimerManager().SetTimer( Flight, FTimerDelegate::CreateWeakLambda( effect, Arrive ), FlightTime, false );
}
