/*
 * Manages how buildables are drawn. Meshes with the same name and override materials share one
 * instance manager, which is created on first demand, kept in mColoredInstances and attached to a
 * single holder actor. Changes of the render factor walk through that map and set new cull
 * distances. The rest switches conveyor items between two ways of drawing, hands out belt
 * materials by speed, lets buildables of one frame share a build effect, and prints debug output.
 */
#include "Factory/KRBuildableSubsystem.h"

#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "DisplayDebugHelpers.h"
#include "DrawDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/Engine.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRBuildEffectActor.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "Materials/Material.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Rendering/KRColoredInstanceManager.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/KRProductionIndicatorInstanceComponent.h"
#include "Settings/KRGameUserSettings.h"

static TAutoConsoleVariable<float> CVarFactoryRenderFactor( TEXT( "r.FactoryRenderFactor" ), 1.f,
	TEXT(
		"Defines the factor multiplied over the default cull distance. \n*** NEED A LEVEL RELOAD TO TAKE EFFECT ***\n<= 0.f Off, No culling \n=> 0.f Default Cull Distance * Factory Render Factor" ),
	ECVF_Cheat | ECVF_RenderThreadSafe );

// The engine calls a sink after a change to any console variable, so the callback has to find out
// by itself whether this one changed.
static FAutoConsoleVariableSink FactoryRenderFactorSink( FConsoleCommandDelegate::CreateStatic( &AKRBuildableSubsystem::OnFactoryRenderFactorChanged ) );

// Static variables of one file are initialised from top to bottom, so this must stay below
// CVarFactoryRenderFactor, from which it takes its value.
float AKRBuildableSubsystem::mFactoryRenderFactor = CVarFactoryRenderFactor.GetValueOnAnyThread();
const FName AKRBuildableSubsystem::MaterialParameter_ConveyorSpeed( TEXT( "ConveyorSpeed" ) );

void AKRBuildableSubsystem::SetupColoredMeshInstances( AKRBuildable* buildable )
{
	for( UKRColoredInstanceMeshProxy* const Proxy : TInlineComponentArray<UKRColoredInstanceMeshProxy*>( buildable ) )
	{
		// Proxies that already have their instance are left alone, so calling this again for the
		// same buildable adds nothing twice.
		if( Proxy->IsInstanced() )
		{
			continue;
		}
		if( !Proxy->GetStaticMesh() )
		{
			UE_LOG( LogFactory, Warning,
				TEXT( "AKRBuildableSubsystem::AddBuildable, A instanced proxy were added without a static mesh. Make sure this is intended. Actor name: %s" ),
				*buildable->GetName() );
			continue;
		}
		Proxy->mInstanceManager = GetColoredInstanceManager( Proxy );
		// Cannot fail for lack of a mesh, the one case in which GetColoredInstanceManager returns
		// null, because such proxies were skipped above.
		check( Proxy->mInstanceManager );
		Proxy->SetInstanced( true );
	}
}

void AKRBuildableSubsystem::SetupProductionIndicatorInstancing( AKRBuildable* buildable )
{
	for( UKRProductionIndicatorInstanceComponent* const Indicator : TInlineComponentArray<UKRProductionIndicatorInstanceComponent*>( buildable ) )
	{
		// Must run once per buildable, as a second call would bind each indicator again and notify
		// it twice. The delegate holds the indicator weakly and does not keep it alive.
		buildable->mOnProductionStatusChanged.AddUObject( Indicator, &UKRProductionIndicatorInstanceComponent::OnProductionStatusChanged );
	}
}

FName AKRBuildableSubsystem::GetMeshMapName( const UStaticMesh* mesh, const UMeshComponent* component )
{
	FName Name = mesh->GetFName();
	if( !component->OverrideMaterials.IsEmpty() )
	{
		// The hash starts from the name's own number, which it replaces: "Wall_1" and "Wall_2" differ in nothing else.
		uint32 Hash = Name.GetNumber();
		for( const UMaterialInterface* const Material : component->OverrideMaterials )
		{
			// The order of the slots counts, and an empty slot is hashed as the empty name. The
			// same material in slot 0 or in slot 1 therefore leads to different names.
			Hash = HashCombine( Hash, GetTypeHash( Material ? Material->GetFName() : FName() ) );
		}
		// The number of a name is a signed integer, so the top bit is cut off: a hash of
		// 0x80000005 becomes 5.
		Name.SetNumber( int32( Hash & MAX_int32 ) );
	}
	return Name;
}

UKRColoredInstanceManager* AKRBuildableSubsystem::GetColoredInstanceManager( UKRColoredInstanceMeshProxy* proxy )
{
	if( !proxy || !proxy->GetStaticMesh() )
	{
		return nullptr;
	}

	// The name is the key in the map and also the name of the new object, so both agree on what
	// counts as the same mesh.
	const FName Name = GetMeshMapName( proxy->GetStaticMesh(), proxy );
	if( const TObjectPtr<UKRColoredInstanceManager>* const Existing = mColoredInstances.Find( Name ) )
	{
		check( *Existing );
		return *Existing;
	}

	AActor& Holder = GetOrSpawnInstancesActor();
	UKRColoredInstanceManager* const Manager = NewObject<UKRColoredInstanceManager>( &Holder, Name );
	// Must be set before the component is registered. A static component can only be attached to a
	// static parent, which is why the holder's root is static too.
	Manager->SetMobility( EComponentMobility::Static );
	Manager->SetupAttachment( Holder.GetRootComponent() );
	Manager->RegisterComponent();
	// The proxy that comes first decides on shadows, draw distance and custom data for all later
	// proxies with the same name.
	Manager->SetupInstanceList(
		proxy, proxy->mNumCustomDataFloats, proxy->CastShadow, proxy->CachedMaxDrawDistance, float( proxy->WorldPositionOffsetDisableDistance ) );
	mColoredInstances.Add( Name, Manager );
	return Manager;
}

AActor& AKRBuildableSubsystem::GetOrSpawnInstancesActor()
{
	if( !mBuildableInstancesActor )
	{
		FActorSpawnParameters Parameters;
		Parameters.Name = TEXT( "BuildableInstancesActor" );
		Parameters.Owner = this;
		mBuildableInstancesActor = GetWorld()->SpawnActor<AActor>( Parameters );

		// A plain AActor comes without a root component, and the managers need one to attach to.
		USceneComponent* const Root = NewObject<USceneComponent>( mBuildableInstancesActor, TEXT( "RootComponent" ) );
		Root->SetMobility( EComponentMobility::Static );
		mBuildableInstancesActor->SetRootComponent( Root );
		Root->RegisterComponent();
	}
	return *mBuildableInstancesActor;
}

void AKRBuildableSubsystem::UpdateBuildableCullDistances( float factor )
{
	for( const TPair<FName, TObjectPtr<UKRColoredInstanceManager>>& Entry : mColoredInstances )
	{
		UHierarchicalInstancedStaticMeshComponent* const Instances = Entry.Value->GetInstanceComponent();
		const FCullSettings* const Distances = GetDefault<UKROptimizationSettings>()->mCullDistances.Find( Entry.Value->GetCullCategory() );
		// A factor of 0 or less turns culling off. Otherwise the configured distances are scaled,
		// not the current ones, so repeated changes do not add up: a maximum of 20000 at a factor
		// of 0.5 gives 10000 each time.
		if( factor <= 0.f )
		{
			Instances->SetCullDistances( 0, 0 );
		}
		else if( Distances )
		{
			Instances->SetCullDistances( int32( Distances->mMinDistance * factor ), int32( Distances->mMaxDistance * factor ) );
		}
		else
		{
			Instances->SetCullDistances( -1, -1 );
		}
		Instances->MarkRenderStateDirty();
	}
}

void AKRBuildableSubsystem::OnFactoryRenderFactorChanged()
{
	const float Factor = CVarFactoryRenderFactor.GetValueOnGameThread();
	// Without an engine the new factor is not stored, so a later call still sees it as a change.
	if( Factor == mFactoryRenderFactor || !GEngine )
	{
		return;
	}
	for( const FWorldContext& Context : GEngine->GetWorldContexts() )
	{
		const bool IsPlayed = Context.WorldType == EWorldType::Game || Context.WorldType == EWorldType::PIE;
		if( AKRBuildableSubsystem* const Subsystem = IsPlayed ? Get( Context.World() ) : nullptr )
		{
			Subsystem->UpdateBuildableCullDistances( Factor );
		}
	}
	// Stored only after the loop, since one static value stands for all worlds and each of them
	// has to be updated first.
	mFactoryRenderFactor = Factor;
}

void AKRBuildableSubsystem::BindConveyorRenderOption()
{
	const FString OptionName = TEXT( "conveyor.UseExperimental" );
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		FOptionUpdated OnUpdated;
		// A dynamic delegate finds its target by name through reflection, so
		// UpdateConveyorRenderType must remain a UFUNCTION.
		OnUpdated.BindDynamic( this, &AKRBuildableSubsystem::UpdateConveyorRenderType );
		Settings->SubscribeToDynamicOptionUpdate( OptionName, OnUpdated );
		// Applies the current value at once, as the subscription only reports later updates.
		UpdateConveyorRenderType( OptionName );
	}
}

void AKRBuildableSubsystem::UpdateConveyorRenderType( FString optionName )
{
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	// Without settings the option counts as off, and the transforms are updated.
	const bool UsesItemRenderer = Settings && Settings->GetBoolOptionValue( optionName );
	if( IConsoleVariable* const UpdateTransforms = IConsoleManager::Get().FindConsoleVariable( TEXT( "conveyor.UpdateTransforms" ) ) )
	{
		UpdateTransforms->Set( UsesItemRenderer ? TEXT( "0" ) : TEXT( "1" ), ECVF_SetByConsole );
	}

	// The way back needs no work: a conveyor that ticks creates its visual items again by itself.
	if( UsesItemRenderer )
	{
		for( AKRBuildable* const Buildable : GetAllBuildables() )
		{
			if( AKRBuildableConveyorBase* const Conveyor = Cast<AKRBuildableConveyorBase>( Buildable ) )
			{
				Conveyor->DestroyVisualItems();
			}
		}
	}
}

UMaterialInstanceDynamic* AKRBuildableSubsystem::GetConveyorBelTrackMaterialFromSpeed( float speed, UMaterialInterface* baseMaterial )
{
	// Speeds are told apart in steps of a tenth: 12.03 and 12.08 both give the key 120 and share
	// the material made for whichever came first. The base material is not part of the key, so one
	// speed should always come with the same base.
	TObjectPtr<UMaterialInstanceDynamic>& Material = mConveyorTrackSpeedToMaterial.FindOrAdd( FMath::TruncToInt( speed * 10.f ) );
	if( !Material )
	{
		Material = UMaterialInstanceDynamic::Create( baseMaterial, this );
		Material->SetVectorParameterValue( MaterialParameter_ConveyorSpeed, FLinearColor( 0.f, speed, 0.f, 1.f ) );
	}
	return Material;
}

bool AKRBuildableSubsystem::IsBasedOn( const UMaterialInterface* instance, const UMaterial* base )
{
	return instance && base && instance->IsA( base->GetClass() );
}

// Callers should pass a null out_actor: one that is already set is kept unless a shared effect
// replaces it. If there is no subsystem or no class, it is left as it was.
void AKRBuildableSubsystem::RequestBuildEffectActor( UObject* worldContext, AKRBuildEffectActor*& out_actor, TSubclassOf<AKRBuildEffectActor> effectClass,
	FTransform transform, AActor* instigator, bool bForceSolo )
{
	AKRBuildableSubsystem* const Subsystem = IsValid( worldContext ) ? Get( worldContext ) : nullptr;
	if( !Subsystem )
	{
		return;
	}
	// The default has to be filled in before the lookup, because effects are shared by class.
	if( !IsValid( effectClass.Get() ) )
	{
		effectClass = Subsystem->mDefaultBuildEffect;
	}

	AKRBuildEffectActor* const Shared = bForceSolo ? nullptr : Subsystem->mBuildEffectActorMap.FindRef( effectClass ).Get();
	// Only an effect spawned in this same frame is shared, so buildables placed together get one
	// effect and later ones get their own.
	if( IsValid( Shared ) && Shared->IsSpawnedThisFrame() )
	{
		out_actor = Shared;
	}
	if( out_actor || !effectClass )
	{
		return;
	}

	FActorSpawnParameters Parameters;
	Parameters.Owner = Subsystem;
	out_actor = Subsystem->GetWorld()->SpawnActor<AKRBuildEffectActor>( effectClass, transform, Parameters );
	if( out_actor )
	{
		// The subsystem owns the effect while it spawns; the instigator takes over only
		// afterwards.
		out_actor->SetOwner( instigator );
		if( !bForceSolo )
		{
			// Replaces the effect of an earlier frame. Solo effects are never entered, so no later
			// request can pick them up.
			Subsystem->mBuildEffectActorMap.Add( effectClass, out_actor );
		}
	}
}

/** Labels each conveyor in the world with the index of its run, its own index in the run, and the run's length. */
static void DrawConveyorGroupLabels( const TArray<TUniquePtr<FConveyorTickGroup>>& groups )
{
	for( int32 GroupIndex = 0; GroupIndex < groups.Num(); ++GroupIndex )
	{
		const TArray<AKRBuildableConveyorBase*>& Conveyors = groups[ GroupIndex ]->Conveyors;
		for( int32 Index = 0; Index < Conveyors.Num(); ++Index )
		{
			const FString Label = FString::Printf( TEXT( "Bucketindex: %d, Index: %d, BucketLength: %d" ), GroupIndex, Index, Conveyors.Num() );
			DrawDebugString( Conveyors[ Index ]->GetWorld(), Conveyors[ Index ]->GetActorLocation(), Label );
		}
	}
}

void AKRBuildableSubsystem::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	if( debugDisplay.IsDisplayOn( TEXT( "Factory" ) ) )
	{
		FDisplayDebugManager& Display = canvas->DisplayDebugManager;
		Display.DrawString( GetName() );
		Display.DrawString( FString::Printf( TEXT( "Buildables: %i" ), mBuildables.Num() ) );

		TArray<const UClass*> Classes;
		mBuildableClassCounts.GenerateKeyArray( Classes );
		// Classes whose last buildable is gone stay in the map with a count of 0. Counts of 3, 0
		// and 7 are thus listed as 7 and 3.
		Classes.RemoveAll( [ this ]( const UClass* buildableClass ) { return mBuildableClassCounts[ buildableClass ] == 0; } );
		Classes.StableSort( [ this ]( const UClass& a, const UClass& b ) { return mBuildableClassCounts[ &a ] > mBuildableClassCounts[ &b ]; } );
		for( const UClass* const Class : Classes )
		{
			Display.DrawString( FString::Printf( TEXT( "%i %s" ), mBuildableClassCounts[ Class ], *Class->GetName() ) );
		}
		DrawConveyorGroupLabels( mConveyorTickGroup );
	}

	// Runs whether or not the "Factory" display is on, so that each buildable can check for its
	// own displays.
	for( AKRBuildable* const Buildable : mBuildables )
	{
		if( IsValid( Buildable ) )
		{
			Buildable->DisplayDebug( canvas, debugDisplay, YL, YPos );
		}
	}
}
