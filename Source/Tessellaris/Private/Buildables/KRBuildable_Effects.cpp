/*
 * Brings a new building into view, with or without a build effect, and dissolves it when it is
 * dismantled. PlayBuildEffects only stores the instigator, so it has to run before ShowAfterSpawn,
 * which reads it to choose between showing the building at once, a build effect actor and a
 * material effect. Both effect paths set mIsPlayingBuildEffect and normally finish in
 * FBuildingEffects::EndBuildEffect, which clears it. Material effects, for building and
 * dismantling alike, share the one pointer mActiveBuildEffect.
 */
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
#include "Replication/KRNetConstructionFunctionLibrary.h"

/** How long a building lives at most once its dismantle effect has started, in seconds. */
static constexpr float DissolvingBuildableLifeSpan = 10.f;

/** The steps that the build effects and the dismantle effect of a building share. */
class FBuildingEffects
{
public:
	explicit FBuildingEffects( AKRBuildable& building )
		: Building( building )
	{}

	void SetupInstancesOnce( bool hidden );
	void ShowWithoutBuildEffect();
	void HideUntilBuildEffectActorEnds();
	void JoinBuildEffectActor( AKRBuildEffectActor& effectActor );
	void StartMaterialEffect( const TSoftClassPtr<UKRMaterialEffect_Build>& effectTemplate, AActor* instigator, void ( AKRBuildable::*onEnded )() );
	void EndBuildEffect();

private:
	void ShowProductionStatus();

	// A plain reference, so a helper is made on the stack for a call and must not outlive its
	// building.
	AKRBuildable& Building;
};

void AKRBuildable::ShowAfterSpawn()
{
	// PostSerializedFromBlueprint sets this flag for a building placed from a blueprint. It is
	// tested first, so such a building stays hidden whether or not it has an instigator, until
	// OnBuildEffectActorFinished clears the flag.
	if( mIsMultiSpawnedBuildable )
	{
		FBuildingEffects( *this ).HideUntilBuildEffectActorEnds();
	}
	else if( !mBuildEffectInstignator )
	{
		FBuildingEffects( *this ).ShowWithoutBuildEffect();
	}
	else if( bForceLegacyBuildEffect )
	{
		ExecutePlayBuildEffects();
	}
	else
	{
		ExecutePlayBuildActorEffects();
	}
}

// Starts nothing by itself. If the root is absent or invisible, the instigator stays as it was;
// when that is null, ShowAfterSpawn shows the building without an effect.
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
	// Once dismantled, the building is dropped for every viewer except one whose own request
	// matches the construction ID, and that viewer must still pass the test below.
	if( mIsDismantled && !UKRNetConstructionFunctionLibrary::IsRequestOf( realViewer, mNetConstructionID ) )
	{
		return false;
	}
	// The actor may be hidden during an effect, and the engine's usual test can reject hidden
	// actors. Distance alone is therefore enough until the effect has ended.
	const bool AwaitsEndOfEffect = mIsPlayingBuildEffect || mIsMultiSpawnedBuildable;
	return Super::IsNetRelevantFor( realViewer, viewTarget, srcLocation ) || ( AwaitsEndOfEffect && IsWithinNetRelevancyDistance( srcLocation ) );
}

// The first call decides whether the instances start hidden; later calls do nothing, even with
// another value. This lets OnBuildEffectActorFinished call it without knowing whether
// HandleBlueprintSpawnedBuildEffect already did.
void FBuildingEffects::SetupInstancesOnce( bool hidden )
{
	if( Building.mHasSetupInstances )
	{
		return;
	}
	// Set before the setup runs, so that a nested call returns at once.
	Building.mHasSetupInstances = true;
	if( Building.mHasScriptSetupInstances )
	{
		Building.SetupInstances( hidden );
	}
	else
	{
		Building.SetupInstances_Native( hidden );
	}
}

void FBuildingEffects::ShowWithoutBuildEffect()
{
	FKRBackgroundThread::RegisterActor( Building );
	// The instances have to exist before the power state and the indicators are refreshed below.
	SetupInstancesOnce( false );
	Building.ApplyHasPowerCustomData(); // A client may have received the state of the building before it had instances to show it.
	ShowProductionStatus();
}

void FBuildingEffects::ShowProductionStatus()
{
	// The false leaves out the components of child actors.
	Building.ForEachComponent<UKRProductionIndicatorInstanceComponent>(
		false, []( UKRProductionIndicatorInstanceComponent* indicator ) { indicator->ForceUpdateVisuals(); } );
}

// The common end of both effect paths. The playing flag and the instigator are cleared before the
// blueprint event, so script that runs there sees a building whose effect is over.
void FBuildingEffects::EndBuildEffect()
{
	Building.mIsPlayingBuildEffect = false;
	Building.mBuildEffectInstignator = nullptr;
	ShowProductionStatus();
	// The player may already be aiming at the building to dismantle it when the effect ends, so
	// the dismantle material is switched on here.
	if( Building.mIsLookedAtForDismantle )
	{
		Building.TogglePendingDismantleMaterial( true );
	}
	Building.K2_OnBuildEffectFinished();

	FKRBackgroundThread::RegisterActor( Building );
	FKRBackgroundThread::UpdateItemStateViaHandle( Building, Building.GetPoolHandleInitialState() );
	Building.ToggleInstanceVisibility( true );
	UKRBlueprintFunctionLibrary::ApplyCustomizationPrimitiveData(
		&Building, Building.mCustomizationData, Building.mCustomizationData.ColorSlot, nullptr, Building.mIsLightweightTemporary );
	// Sends the changed state to clients even if the building is dormant.
	Building.FlushNetDormancy();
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
	// Stays null if the effect is skipped or the subsystem supplies no actor. Both cases end in
	// showing the building at once.
	AKRBuildEffectActor* EffectActor = nullptr;
	if( !ShouldSkipBuildEffect() )
	{
		AKRBuildableSubsystem::RequestBuildEffectActor(
			this, EffectActor, GetBuildEffectActorClass(), GetActorTransform(), mBuildEffectInstignator, bForceBuildEffectSolo );
	}
	FBuildingEffects Effects( *this );
	if( !EffectActor )
	{
		Effects.ShowWithoutBuildEffect();
		return;
	}

	Effects.SetupInstancesOnce( true );
	Effects.JoinBuildEffectActor( *EffectActor );
	Effects.HideUntilBuildEffectActorEnds();
}

// Does not hide the actor itself; ShowAfterSpawn does that for a multi-spawned building. The flag
// set at the end makes OnBuildEffectActorFinished try the lightweight conversion first.
bool AKRBuildable::HandleBlueprintSpawnedBuildEffect( AKRBuildEffectActor* effectActor )
{
	check( effectActor );
	// A building that becomes a lightweight at the end of the effect needs no instances of its own.
	if( !ManagedByLightweightBuildableSubsystem() || mReplicatedBuiltInsideBlueprintDesigner )
	{
		FBuildingEffects( *this ).SetupInstancesOnce( true );
	}
	FBuildingEffects( *this ).JoinBuildEffectActor( *effectActor );
	mIsBlueprintBuildEffect = true;
	return true;
}

void FBuildingEffects::JoinBuildEffectActor( AKRBuildEffectActor& effectActor )
{
	effectActor.AddBuildable( &Building );
	// The delegate is looked up by the building's class. AddDynamic binds by name, so
	// OnBuildEffectActorFinished has to remain a UFUNCTION.
	effectActor.GetBind( Building.GetClass() ).AddDynamic( &Building, &AKRBuildable::OnBuildEffectActorFinished );
	Building.mBuildEffectActor = &effectActor;
	Building.mIsPlayingBuildEffect = true;
}

// OnBuildEffectActorFinished undoes both steps, in the opposite order.
void FBuildingEffects::HideUntilBuildEffectActorEnds()
{
	Building.ForEachComponent<UKRColoredInstanceMeshProxy>( false, []( UKRColoredInstanceMeshProxy* proxy ) { proxy->SetInstanced( false ); } );
	Building.SetActorHiddenInGame( true );
}

void AKRBuildable::OnBuildEffectActorFinished()
{
	if( mIsBlueprintBuildEffect )
	{
		// HandleLightweightAddition stands last because it has side effects: on success it may
		// already have destroyed this actor, so nothing below may run. Only the server hands
		// buildings over.
		if( HasAuthority() && !mIsDismantled && ShouldConvertToLightweight() && HandleLightweightAddition() )
		{
			return;
		}
		// The building was refused as a lightweight, or this is a client, whose copy stands until the server replaces it.
		FBuildingEffects( *this ).SetupInstancesOnce( true );
	}

	mIsMultiSpawnedBuildable = false;
	FBuildingEffects( *this ).EndBuildEffect();
	mBuildEffectActor = nullptr;
	// PlayDismantleEffects has already set the visibility of a dissolving building, which is left
	// alone here.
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

// Creates the effect component with the building as its outer and makes it the active one. The
// callback onEnded runs on the building when the effect ends.
void FBuildingEffects::StartMaterialEffect(
	const TSoftClassPtr<UKRMaterialEffect_Build>& effectTemplate, AActor* instigator, void ( AKRBuildable::*onEnded )() )
{
	UClass* const EffectClass = effectTemplate.LoadSynchronous();
	// Callers test the template first and take another path if it does not load, so a null class
	// here is a programming error.
	checkf( EffectClass, TEXT( "The effect template %s of %s is no build effect class." ), *effectTemplate.ToString(), *Building.GetName() );

	Building.mActiveBuildEffect = NewObject<UKRMaterialEffect_Build>( &Building, EffectClass );
	Building.mActiveBuildEffect->SetInstigator( instigator );
	if( IsValid( Building.mBuiltWithRecipe.Get() ) )
	{
		Building.mActiveBuildEffect->SetCost( UKRRecipe::GetIngredients( Building.mBuiltWithRecipe ) );
	}
	Building.mActiveBuildEffect->mTransform = Building.GetActorTransform();
	Building.mActiveBuildEffect->SetSpeed( Building.mBuildEffectSpeed );
	// The delegate holds the building weakly and does not call it once it is gone.
	Building.mActiveBuildEffect->mOnEnded.AddUObject( &Building, onEnded );
	// Registration comes last, so that the effect already has its cost, transform, speed and
	// callback when it becomes active.
	Building.mActiveBuildEffect->RegisterComponent();
}

void AKRBuildable::ExecutePlayBuildEffects()
{
	if( mIsPlayingBuildEffect || mIsDissolving )
	{
		return;
	}
	const TSoftClassPtr<UKRMaterialEffect_Build> Template = GetBuildEffectTemplate();
	if( ShouldSkipBuildEffect() || !Template.LoadSynchronous() )
	{
		FBuildingEffects( *this ).ShowWithoutBuildEffect();
		return;
	}
	// A building with an invisible root gets no effect and is left as it is, unless it has
	// lightweight instances, which CreateBuildEffectProxyComponents can copy.
	if( RootComponent && !RootComponent->IsVisible() && !DoesContainLightweightInstances_Native() )
	{
		return;
	}

	FBuildingEffects( *this ).SetupInstancesOnce( true );
	SetActorHiddenInGame( mHideOnBuildEffectStart );
	// Switched off for the length of the effect; EndBuildEffect puts back the initial state.
	FKRBackgroundThread::UpdateItemStateViaHandle( *this, false );
	FBuildingEffects( *this ).StartMaterialEffect( Template, mBuildEffectInstignator, &AKRBuildable::OnBuildEffectFinished );
	mIsPlayingBuildEffect = true;
}

void AKRBuildable::OnBuildEffectFinished()
{
	mActiveBuildEffect = nullptr;
	if( IsActorBeingDestroyed() )
	{
		return; // The effect ends with its building, which must not be outlined or decorated again.
	}
	if( mHideOnBuildEffectStart )
	{
		SetActorHiddenInGame( false );
	}
	// The copies go before EndBuildEffect makes the real instances visible, so that the two are
	// not drawn on top of each other.
	DestroyBuildEffectProxyComponents();
	FBuildingEffects( *this ).EndBuildEffect();
}

void AKRBuildable::PlayDismantleEffects()
{
	if( mIsDissolving )
	{
		return;
	}
	const TSoftClassPtr<UKRMaterialEffect_Build> Template = GetDismantleEffectTemplate();
	if( !Template.LoadSynchronous() )
	{
		OnDismantleEffectFinished();
		return;
	}

	DisableCollisionAndPhysics();
	// Stopped before StartMaterialEffect overwrites mActiveBuildEffect, after which the build
	// effect could no longer be reached from here.
	if( mActiveBuildEffect )
	{
		mActiveBuildEffect->Stop();
	}
	// A build effect may have left the actor hidden, and then nothing would be seen to dissolve.
	SetActorHiddenInGame( false );
	mIsDissolving = true;
	FBuildingEffects( *this ).StartMaterialEffect( Template, nullptr, &AKRBuildable::OnDismantleEffectFinished );
	// A limit in case the effect never reports its end. An effect of 3 seconds destroys the
	// building after 3 through OnDismantleEffectFinished; one still running after 10 is cut off by
	// the life span.
	SetLifeSpan( DissolvingBuildableLifeSpan );
}

void AKRBuildable::OnDismantleEffectFinished()
{
	mActiveBuildEffect = nullptr;
	SetActorHiddenInGame( true );
	// Needed here too, because PlayDismantleEffects calls this method directly, before its own
	// call, when there is no effect to play.
	DisableCollisionAndPhysics();
	Destroy();
}

// Makes plain mesh components that stand in for the instanced meshes during a material effect.
// They are kept in mProxyBuildEffectComponents, and DestroyBuildEffectProxyComponents takes them
// down.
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
		// Only meshes that create no render state of their own need a copy.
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
			// The legs are appended to the same array, so the loop below copies them as well.
			Legs->CreateLegInstances( Instances );
		}
		for( const FInstanceData& Instance : Instances )
		{
			// The relative transform applies first, then the actor's. An instance at (100, 0, 0)
			// in an unscaled building at (1000, 0, 0) with a yaw of 90 degrees ends up at (1000,
			// 100, 0).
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
