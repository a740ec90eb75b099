#include "Buildables/KRBuildable.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildablePipeBase.h"
#include "Buildables/KRBuildableSparseDataObject.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Components/SplineMeshComponent.h"
#include "Factory/KRBuildEffectActor.h"
#include "Factory/KRBuildEffectSettings.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRMaterialEffect_Build.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KRBackgroundThread.h"
#include "Rendering/KRProductionIndicatorInstanceComponent.h"

/** How long a building lives at most once its dismantle effect has started, in seconds. */
static constexpr float DissolvingBuildableLifeSpan = 10.f;

void AKRBuildable::PlayBuildEffects( AActor* instigator )
{
	if( RootComponent && RootComponent->IsVisible() )
	{
		mBuildEffectInstignator = instigator;
	}
}

void AKRBuildable::PlayBuildEffectActor( AActor* instigator ) { AKRBuildable::PlayBuildEffects( instigator ); }

bool AKRBuildable::IsNetRelevantFor( const AActor* realViewer, const AActor* viewTarget, const FVector& srcLocation ) const
{
	const bool AwaitsEndOfEffect = mIsPlayingBuildEffect || mIsMultiSpawnedBuildable;
	return Super::IsNetRelevantFor( realViewer, viewTarget, srcLocation ) || ( AwaitsEndOfEffect && IsWithinNetRelevancyDistance( srcLocation ) );
}

void AKRBuildable::SetupInstancesOnce( bool hidden )
{
	if( mHasSetupInstances )
	{
		return;
	}
	mHasSetupInstances = true;
	if( mHasScriptSetupInstances )
	{
		SetupInstances( hidden );
	}
	else
	{
		SetupInstances_Native( hidden );
	}
}

void AKRBuildable::ShowWithoutBuildEffect()
{
	FKRBackgroundThread::RegisterActor( *this );
	SetupInstancesOnce( false );
	ApplyHasPowerCustomData(); // A client may have received the state of the building before it had instances to show it.
}

void AKRBuildable::EndBuildEffect()
{
	mIsPlayingBuildEffect = false;
	mBuildEffectInstignator = nullptr;
	ForEachComponent<UKRProductionIndicatorInstanceComponent>(
		false, []( UKRProductionIndicatorInstanceComponent* indicator ) { indicator->ForceUpdateVisuals(); } );
	if( mIsLookedAtForDismantle )
	{
		TogglePendingDismantleMaterial( true );
	}
	K2_OnBuildEffectFinished();

	FKRBackgroundThread::RegisterActor( *this );
	FKRBackgroundThread::UpdateItemStateViaHandle( *this, GetPoolHandleInitialState() );
	ToggleInstanceVisibility( true );
	UKRBlueprintFunctionLibrary::ApplyCustomizationPrimitiveData( this, mCustomizationData, mCustomizationData.ColorSlot, nullptr, mIsLightweightTemporary );
	FlushNetDormancy();
}

// --- The build effect actor ---

TSubclassOf<AKRBuildEffectActor> AKRBuildable::GetBuildEffectActorClass() const
{
	return mBuildableSparseDataCDO ? mBuildableSparseDataCDO->mSparseBuildEffectActorTemplate : nullptr;
}

void AKRBuildable::ExecutePlayBuildActorEffects()
{
	if( mIsPlayingBuildEffect )
	{
		return;
	}
	AKRBuildEffectActor* EffectActor = nullptr;
	if( !ShouldSkipBuildEffect() )
	{
		AKRBuildableSubsystem::RequestBuildEffectActor(
			this, EffectActor, GetBuildEffectActorClass(), GetActorTransform(), mBuildEffectInstignator, bForceBuildEffectSolo );
	}
	if( !EffectActor )
	{
		ShowWithoutBuildEffect();
		return;
	}

	SetupInstancesOnce( true );
	JoinBuildEffectActor( *EffectActor );
	HideUntilBuildEffectActorEnds();
}

bool AKRBuildable::HandleBlueprintSpawnedBuildEffect( AKRBuildEffectActor* effectActor )
{
	check( effectActor );
	// A building that becomes a lightweight at the end of the effect needs no instances of its own.
	if( !ManagedByLightweightBuildableSubsystem() || mReplicatedBuiltInsideBlueprintDesigner )
	{
		SetupInstancesOnce( true );
	}
	JoinBuildEffectActor( *effectActor );
	mIsBlueprintBuildEffect = true;
	return true;
}

void AKRBuildable::JoinBuildEffectActor( AKRBuildEffectActor& effectActor )
{
	effectActor.AddBuildable( this );
	effectActor.GetBind( GetClass() ).AddDynamic( this, &AKRBuildable::OnBuildEffectActorFinished );
	mBuildEffectActor = &effectActor;
	mIsPlayingBuildEffect = true;
}

void AKRBuildable::HideUntilBuildEffectActorEnds()
{
	ForEachComponent<UKRColoredInstanceMeshProxy>( false, []( UKRColoredInstanceMeshProxy* proxy ) { proxy->SetInstanced( false ); } );
	SetActorHiddenInGame( true );
}

void AKRBuildable::OnBuildEffectActorFinished()
{
	if( mIsBlueprintBuildEffect )
	{
		if( HasAuthority() && !mIsDismantled && ShouldConvertToLightweight() && HandleLightweightAddition() )
		{
			return;
		}
		// The building was refused as a lightweight, or this is a client, whose copy stands until the server replaces it.
		SetupInstancesOnce( true );
	}

	mIsMultiSpawnedBuildable = false;
	EndBuildEffect();
	mBuildEffectActor = nullptr;
	if( !mIsDissolving )
	{
		// A hidden actor's meshes take no instances, so the actor is shown first.
		SetActorHiddenInGame( false );
		for( UKRColoredInstanceMeshProxy* const Proxy : TInlineComponentArray<UKRColoredInstanceMeshProxy*>( this ) )
		{
			Proxy->SetVisibility( true );
			Proxy->SetInstanced( true );
		}
		// The factory has ticked during the effect, while there were no instances to show its state.
		ApplyHasPowerCustomData();
	}
}

// --- The material effects ---

TSoftClassPtr<UKRMaterialEffect_Build> AKRBuildable::GetBuildEffectTemplate_Implementation() const
{
	return GetDefault<UKRBuildEffectSettings>()->mDefaultBuildEffect;
}

TSoftClassPtr<UKRMaterialEffect_Build> AKRBuildable::GetDismantleEffectTemplate_Implementation() const
{
	return GetDefault<UKRBuildEffectSettings>()->mDefaultDismantleEffect;
}

void AKRBuildable::StartMaterialEffect( const TSoftClassPtr<UKRMaterialEffect_Build>& effectTemplate, AActor* instigator, void ( AKRBuildable::*onEnded )() )
{
	UClass* const EffectClass = effectTemplate.LoadSynchronous();
	checkf( EffectClass, TEXT( "The effect template %s of %s is no build effect class." ), *effectTemplate.ToString(), *GetName() );

	mActiveBuildEffect = NewObject<UKRMaterialEffect_Build>( this, EffectClass );
	mActiveBuildEffect->SetInstigator( instigator );
	if( IsValid( mBuiltWithRecipe.Get() ) )
	{
		mActiveBuildEffect->SetCost( UKRRecipe::GetIngredients( mBuiltWithRecipe ) );
	}
	mActiveBuildEffect->mTransform = GetActorTransform();
	mActiveBuildEffect->SetSpeed( mBuildEffectSpeed );
	mActiveBuildEffect->mOnEnded.AddUObject( this, onEnded );
	mActiveBuildEffect->RegisterComponent();
}

void AKRBuildable::ExecutePlayBuildEffects()
{
	if( mIsPlayingBuildEffect || mIsDissolving )
	{
		return;
	}
	const TSoftClassPtr<UKRMaterialEffect_Build> Template = GetBuildEffectTemplate();
	if( ShouldSkipBuildEffect() || Template.IsNull() )
	{
		ShowWithoutBuildEffect();
		return;
	}
	if( RootComponent && !RootComponent->IsVisible() && !DoesContainLightweightInstances_Native() )
	{
		return;
	}

	SetupInstancesOnce( true );
	SetActorHiddenInGame( mHideOnBuildEffectStart );
	FKRBackgroundThread::UpdateItemStateViaHandle( *this, false );
	StartMaterialEffect( Template, mBuildEffectInstignator, &AKRBuildable::OnBuildEffectFinished );
	mIsPlayingBuildEffect = true;
}

void AKRBuildable::OnBuildEffectFinished()
{
	mActiveBuildEffect = nullptr;
	if( mHideOnBuildEffectStart )
	{
		SetActorHiddenInGame( false );
	}
	DestroyBuildEffectProxyComponents();
	EndBuildEffect();
}

void AKRBuildable::PlayDismantleEffects()
{
	if( mIsDissolving )
	{
		return;
	}
	const TSoftClassPtr<UKRMaterialEffect_Build> Template = GetDismantleEffectTemplate();
	if( Template.IsNull() )
	{
		OnDismantleEffectFinished();
		return;
	}

	DisableCollisionAndPhysics();
	if( mActiveBuildEffect )
	{
		mActiveBuildEffect->Stop();
	}
	SetActorHiddenInGame( false );
	mIsDissolving = true;
	StartMaterialEffect( Template, nullptr, &AKRBuildable::OnDismantleEffectFinished );
	SetLifeSpan( DissolvingBuildableLifeSpan );
}

void AKRBuildable::OnDismantleEffectFinished()
{
	mActiveBuildEffect = nullptr;
	SetActorHiddenInGame( true );
	DisableCollisionAndPhysics();
	Destroy();
}

const TArray<UStaticMeshComponent*>& AKRBuildable::CreateBuildEffectProxyComponents()
{
	if( IsA<AKRBuildableConveyorBelt>() || IsA<AKRBuildablePipeBase>() )
	{
		for( USplineMeshComponent* const Segment : Cast<IKRSplineBuildableInterface>( this )->CreateEffectSegments( this ) )
		{
			Segment->RegisterComponent();
			mProxyBuildEffectComponents.Add( Segment );
		}
		return mProxyBuildEffectComponents;
	}

	for( const UKRColoredInstanceMeshProxy* const Mesh : TInlineComponentArray<UKRColoredInstanceMeshProxy*>( this ) )
	{
		if( Mesh->GetStaticMesh() && !Mesh->ShouldCreateRenderState() )
		{
			mProxyBuildEffectComponents.Add( UKRMaterialEffect_Build::CreateMeshCopy( *this, Mesh->GetStaticMesh(), Mesh->GetComponentTransform() ) );
		}
	}
	if( DoesContainLightweightInstances_Native() )
	{
		TArray<FInstanceData> Instances = IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData( this );
		if( const UKRFactoryLegsComponent* const Legs = FindComponentByClass<UKRFactoryLegsComponent>() )
		{
			Legs->CreateLegInstances( Instances );
		}
		for( const FInstanceData& Instance : Instances )
		{
			mProxyBuildEffectComponents.Add(
				UKRMaterialEffect_Build::CreateMeshCopy( *this, Instance.StaticMesh, Instance.RelativeTransform * GetActorTransform() ) );
		}
	}
	return mProxyBuildEffectComponents;
}

void AKRBuildable::DestroyBuildEffectProxyComponents()
{
	for( UStaticMeshComponent* const Proxy : mProxyBuildEffectComponents )
	{
		if( IsValid( Proxy ) )
		{
			Proxy->DestroyComponent();
		}
	}
}
