/*
 * Plays the visual effects for building and dismantling lightweights. StartBuildEffect gives a new
 * lightweight to an effect actor or to the blueprint subsystem, or else shows its instances at
 * once. The pairs of effect actor and lightweight lie in mActiveBuildEffectToRuntimeData, through
 * which StopBuildEffects takes a lightweight out of its effect. Dismantling works on mesh copies
 * instead, held by one shared actor and destroyed in OnDismantleEffectFinished.
 */
#include "Factory/KRLightweightBuildableSubsystem.h"

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/World.h"
#include "Factory/KRBuildEffectActor.h"
#include "Factory/KRBuildEffectSettings.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRMaterialEffect_Build.h"
#include "Progression/KRRecipe.h"

static constexpr float LightweightDismantleEffectSpeed = 300.f;

TSoftClassPtr<UKRMaterialEffect_Build> AKRLightweightBuildableSubsystem::GetBuildEffectTemplate() const
{
	return GetDefault<UKRBuildEffectSettings>()->mDefaultBuildEffect;
}

TSoftClassPtr<UKRMaterialEffect_Build> AKRLightweightBuildableSubsystem::GetDismantleEffectTemplate() const
{
	return GetDefault<UKRBuildEffectSettings>()->mDefaultDismantleEffect;
}

// --- Building ---

void AKRLightweightBuildableSubsystem::StartBuildEffect(
	TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData& lightweight, int32 index, AActor* instigator, int32 blueprintBuildEffectIndex )
{
	if( instigator )
	{
		CreateBuildEffectForRuntimeData( buildableClass, lightweight, instigator, FindInstanceData( buildableClass ), index );
		return;
	}
	AKRBlueprintSubsystem* const Blueprints = blueprintBuildEffectIndex != INDEX_NONE ? AKRBlueprintSubsystem::Get( GetWorld() ) : nullptr;
	if( Blueprints )
	{
		Blueprints->NotifyRuntimeInstanceWithBlueprintBuildIDSet( blueprintBuildEffectIndex, index, buildableClass, FindInstanceData( buildableClass ) );
		return;
	}
	// Reached without an instigator and without a blueprint index, or when there is no blueprint
	// subsystem. A lightweight that was created hidden for an effect would stay invisible without
	// this call.
	lightweight.ShowInstances();
}

void AKRLightweightBuildableSubsystem::CreateBuildEffectForRuntimeData( TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData& lightweight,
	AActor* instigator, UAbstractInstanceDataObject* instanceData, int32 index )
{
	AKRBuildEffectActor* EffectActor = nullptr;
	AKRBuildableSubsystem::RequestBuildEffectActor(
		this, EffectActor, buildableClass.GetDefaultObject()->GetBuildEffectActorClass(), lightweight.Transform, instigator, false );
	// EffectActor is filled by reference and stays null when no actor was supplied; the building
	// then appears without an effect.
	if( !EffectActor )
	{
		lightweight.ShowInstances();
		return;
	}
	EffectActor->SetOwner( instigator );
	EffectActor->AddAbstractDataEntry( buildableClass, lightweight, instanceData, index );
}

void AKRLightweightBuildableSubsystem::StopBuildEffects( const FLightweightBuildableKey& key )
{
	for( const FBuildEffectAndRuntimeInfo& Entry : mActiveBuildEffectToRuntimeData )
	{
		if( Entry.Key == key && Entry.BuildEffectActor.IsValid() )
		{
			Entry.BuildEffectActor->RemoveAbstractDataEntry( key.BuildableClass, key.RuntimeIndex );
		}
	}
	// Done after the loop, since removing entries while ranging over the array would upset the
	// iteration. Pairs of this key whose actor is already gone are removed as well.
	mActiveBuildEffectToRuntimeData.RemoveAll( [ &key ]( const FBuildEffectAndRuntimeInfo& entry ) { return entry.Key == key; } );
}

void AKRLightweightBuildableSubsystem::AddBuildEffectForRuntimeData( AKRBuildEffectActor* effectActor, TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	mActiveBuildEffectToRuntimeData.Add( { { buildableClass, index }, effectActor } );
}

void AKRLightweightBuildableSubsystem::RemoveBuildEffectForRuntimeData( AKRBuildEffectActor* effectActor )
{
	// One actor can be paired with several lightweights, so its pairs go together. Pairs of
	// destroyed actors are swept out on the same pass.
	mActiveBuildEffectToRuntimeData.RemoveAll( [ effectActor ]( const FBuildEffectAndRuntimeInfo& entry )
		{ return !entry.BuildEffectActor.IsValid() || entry.BuildEffectActor.Get() == effectActor; } );
}

// --- Dismantling ---

void AKRLightweightBuildableSubsystem::CreateDismantleEffectForRuntimeData(
	const FRuntimeBuildableInstanceData& lightweight, AActor* instigator, const UAbstractInstanceDataObject* instanceData )
{
	// Loads the class on first use, which blocks, and keeps it for later calls.
	if( !mCachedDismantleEffectTemplate )
	{
		mCachedDismantleEffectTemplate = GetDismantleEffectTemplate().LoadSynchronous();
	}
	if( !mCachedDismantleEffectTemplate || !instanceData )
	{
		return;
	}

	UKRMaterialEffect_Build* const Effect = NewObject<UKRMaterialEffect_Build>( this, mCachedDismantleEffectTemplate );
	Effect->SetInstigator( instigator );
	Effect->SetCost( UKRRecipe::GetIngredients( lightweight.BuiltWithRecipe ) );
	Effect->mIsUsingInstanceData = true;
	Effect->mTransform = lightweight.Transform;
	Effect->SetSpeed( LightweightDismantleEffectSpeed );
	Effect->mOnEndedWithComponent.AddUObject( this, &AKRLightweightBuildableSubsystem::OnDismantleEffectFinished );
	Effect->RegisterComponent();

	AActor& Holder = GetOrSpawnBuildEffectComponentActor();
	TArray<UMeshComponent*> Meshes;
	for( const FInstanceData& Instance : instanceData->GetInstanceData() )
	{
		// The left transform applies first: an instance offset of 100 in Z on an unrotated,
		// unscaled lightweight at X 1000 puts the copy at (1000, 0, 100).
		Meshes.Add( UKRMaterialEffect_Build::CreateMeshCopy( Holder, Instance.StaticMesh, Instance.RelativeTransform * lightweight.Transform ) );
	}
	Effect->SetMeshes( Meshes );
	// Records the copies under their effect, which is how OnDismantleEffectFinished knows what to
	// destroy. The weak pointers tolerate components that are destroyed earlier.
	mActiveDismantleEffects.Add( Effect, TArray<TWeakObjectPtr<UMeshComponent>>( Meshes ) );
}

void AKRLightweightBuildableSubsystem::OnDismantleEffectFinished( UKRMaterialEffectComponent* effect )
{
	TArray<TWeakObjectPtr<UMeshComponent>> Meshes;
	// Takes the record out of the map along with the list. An unknown effect leaves Meshes empty,
	// so nothing is destroyed.
	mActiveDismantleEffects.RemoveAndCopyValue( effect, Meshes );
	for( const TWeakObjectPtr<UMeshComponent>& Mesh : Meshes )
	{
		if( Mesh.IsValid() )
		{
			Mesh->DestroyComponent();
		}
	}
}

AActor& AKRLightweightBuildableSubsystem::GetOrSpawnBuildEffectComponentActor()
{
	// IsValid also rejects an actor that is being destroyed, so a new holder is spawned when the
	// old one is gone.
	if( !IsValid( mBuildEffectComponentActor ) )
	{
		mBuildEffectComponentActor = GetWorld()->SpawnActor<AActor>();
		USceneComponent* const Root = NewObject<USceneComponent>( mBuildEffectComponentActor, TEXT( "RootComponent" ) );
		mBuildEffectComponentActor->SetRootComponent( Root );
		Root->RegisterComponent();
	}
	return *mBuildEffectComponentActor;
}
