/*
 * Forms the common base of what can be built: it sets up replication and the factory tick and
 * takes a building through its life in the world. BeginPlay either hands the building over as a
 * lightweight and stops there, or registers it with the building subsystem, its blueprint proxy
 * and the proximity subsystem and applies its customization. EndPlay undoes what its reason calls
 * for. Flags found in the constructor record which factory functions content overrides, and the
 * designer flag decides, on the way in and on the way out, how the building subsystem is told.
 */
#include "Buildables/KRBuildable.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableSparseDataObject.h"
#include "Buildables/KRDecorationTemplate.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SceneComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRBuildEffectActor.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRMaterialEffect_Build.h"
#include "Factory/KRSwatchGroup.h"
#include "Hologram/KRHologram.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Rendering/KRBackgroundThread.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Resources/KRBuildingDescriptor.h"
#include "UI/KRInteractWidget.h"

#include "Progression/KRSchematicManager.h"
#include "Rendering/KRProximitySubsystem.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildable )

static constexpr float BuildableNetCullDistance = 75000.f;

// The lookup finds the most derived version of the function, whose outer is the class that
// declares it. If that class is not native, content has its own version. A name that no class
// knows gives false.
bool AKRBuildable::IsAnsweredByContent( FName eventName ) const
{
	const UFunction* const Function = GetClass()->FindFunctionByName( eventName );
	return Function && !CastChecked<UClass>( Function->GetOuter() )->HasAnyClassFlags( CLASS_Native );
}

AKRBuildable::AKRBuildable( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
	, mSwatchGroup( UKRSwatchGroup_Standard::StaticClass() )
{
	bReplicates = true;
	NetDormancy = DORM_Initial;
	NetCullDistanceSquared = FMath::Square( BuildableNetCullDistance );

	PrimaryActorTick.bCanEverTick = false;
	PrimaryActorTick.bStartWithTickEnabled = false;

	mFactoryTickFunction.TickGroup = TG_PrePhysics;
	// The factory tick stays off for plain buildings. A subclass can turn it on in its
	// constructor, and OnConstruction does so for classes whose content answers the tick.
	mFactoryTickFunction.bCanEverTick = false;
	mFactoryTickFunction.bStartWithTickEnabled = true;
	mFactoryTickFunction.SetTickFunctionEnable( false );

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Static );

	static const FName FactoryTickName( TEXT( "Factory_ReceiveTick" ) );
	static const FName PeekOutputName( TEXT( "Factory_PeekOutput" ) );
	static const FName GrabOutputName( TEXT( "Factory_GrabOutput" ) );
	static const FName SetupInstancesName( TEXT( "SetupInstances" ) );
	mHasScriptFactoryTick = IsAnsweredByContent( FactoryTickName );
	mHasScriptPeekOutput = IsAnsweredByContent( PeekOutputName );
	mHasScriptGrabOutput = IsAnsweredByContent( GrabOutputName );
	mHasScriptSetupInstances = IsAnsweredByContent( SetupInstancesName );
}

void AKRBuildable::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );

	FDoRepLifetimeParams Pushed;
	// Under the push model, these properties are sent only after they have been marked dirty, so a
	// write to them has to come with such a mark.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildable, mColorSlot, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildable, mCustomizationData, Pushed );

	// These values go out only with the actor's first replication. A later change on the server
	// does not reach clients that already know the building.
	DOREPLIFETIME_CONDITION( AKRBuildable, mNetConstructionID, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildable, mBuildEffectInstignator, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildable, mBuiltWithRecipe, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildable, mOriginalBuildableVariant, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildable, mBlueprintProxy, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildable, mIsMultiSpawnedBuildable, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildable, mBlueprintBuildEffectID, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildable, mReplicatedBuiltInsideBlueprintDesigner, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildable, mBlueprintDesigner, COND_InitialOnly );
}

void AKRBuildable::PostLoad()
{
	Super::PostLoad();
	// The root set keeps the instance data from garbage collection until EndPlay lets go of it on
	// quitting.
	if( mInstanceDataCDO && !mInstanceDataCDO->IsRooted() )
	{
		mInstanceDataCDO->AddToRoot();
	}
}

void AKRBuildable::OnConstruction( const FTransform& transform )
{
	Super::OnConstruction( transform );

	const UWorld* const World = GetWorld();
	if( mHasScriptFactoryTick && World && World->IsGameWorld() )
	{
		mFactoryTickFunction.bCanEverTick = true;
	}
	if( mAffectsOcclusion )
	{
		Tags.AddUnique( TEXT( "RainOcclusion" ) );
	}
	if( mIsLightweightTemporary )
	{
		// The lightweight's instances are drawn already, so the meshes must not add their own when they begin play.
		ForEachComponent<UKRColoredInstanceMeshProxy>( false, []( UKRColoredInstanceMeshProxy* proxy ) { proxy->mBlockInstancing = true; } );
	}
}

void AKRBuildable::BeginPlay()
{
	Super::BeginPlay();

	if( HasAuthority() )
	{
		// Older saves do not record the recipe.
		if( const AKRSchematicManager* const Schematics = mHologramClass && !mBuiltWithRecipe ? AKRSchematicManager::Get( GetWorld() ) : nullptr )
		{
			mBuiltWithRecipe = Schematics->FixupSave_FindBuiltByRecipe( this );
		}
		// If the addition returns true, the rest of the setup is skipped, including the bounds,
		// the registrations and the customization.
		if( ( mIsLightweightTemporary || ShouldConvertToLightweight() ) && HandleLightweightAddition() )
		{
			return;
		}
		// Has to be set before RegisterWithSubsystem reads it. Clients do not work it out but
		// receive it with the first replication.
		mReplicatedBuiltInsideBlueprintDesigner = IsValid( mBlueprintDesigner );
	}
	// A client that arrives after the effect receives the ID too, but shows the building at once.
	const bool AwaitsBlueprintEffect = mIsMultiSpawnedBuildable && mBlueprintBuildEffectID != INDEX_NONE;
	if( AKRBlueprintSubsystem* const Blueprints = AwaitsBlueprintEffect ? AKRBlueprintSubsystem::Get( GetWorld() ) : nullptr )
	{
		Blueprints->NotifyBuildableWithBlueprintBuildIDSet( this, mBlueprintBuildEffectID );
	}

	mCachedBounds = CalculateBounds();
	RegisterWithSubsystem();
	if( IsValid( mBlueprintProxy ) )
	{
		mBlueprintProxy->RegisterBuildable( this );
	}

	InitializeCustomization();
	ShowAfterSpawn();
	// A rep notify does not run by itself on the server for values set in C++, so it is called
	// here by hand.
	OnRep_CustomizationData();

	if( IsValid( mDecoratorClass.Get() ) )
	{
		CreateAttachmentPointsFromComponents( mAttachmentPoints, this );
	}
	if( ShouldBeConsideredForBase() )
	{
		AKRProximitySubsystem::StaticRegisterFactoryBuildingToProximitySystem( this, GetConsideredForBaseWeight() );
	}
	mCachedNumPowerConnections = static_cast<uint8>( GetNumPowerConnections() );
}

FBox AKRBuildable::CalculateBounds() const
{
	if( !DoesContainLightweightInstances_Native() )
	{
		return GetComponentsBoundingBox();
	}

	// The instances do not exist yet, so the bounds come from the meshes of the class.
	const FTransform& ActorTransform = GetActorTransform();
	// The box starts as a point at the actor, so it is valid even for a class without meshes. With
	// an unrotated actor at X 1000 and a mesh reaching from 100 to 400, it spans 1000 to 1400.
	FBox Bounds( ActorTransform.GetLocation(), ActorTransform.GetLocation() );
	if( mInstanceDataCDO )
	{
		for( const FInstanceData& Instance : mInstanceDataCDO->GetInstanceData() )
		{
			if( Instance.StaticMesh )
			{
				Bounds += Instance.StaticMesh->GetBoundingBox().TransformBy( Instance.RelativeTransform * ActorTransform );
			}
		}
	}
	return Bounds;
}

void AKRBuildable::RegisterWithSubsystem()
{
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() );
	if( !Subsystem )
	{
		return;
	}
	// A designer's building is reported through a call of its own and not added as an ordinary
	// building, which is why RemoveFromSubsystem skips it by the same flag.
	if( mReplicatedBuiltInsideBlueprintDesigner )
	{
		Subsystem->OnDesignerBuildableSpawned( this );
		return;
	}
	Subsystem->AddBuildable( this );
}

/** Takes back the weight that the building added to its base when it began play. */
static void RemoveFromProximitySubsystem( AKRBuildable& buildable )
{
	// Asks the same question as BeginPlay, so a building that was never counted is not taken away
	// either.
	if( buildable.ShouldBeConsideredForBase() )
	{
		AKRProximitySubsystem::StaticRemoveFactoryBuildingToProximitySystem( &buildable, buildable.GetConsideredForBaseWeight() );
	}
}

// The parent's EndPlay and the removal of the background handles run in every case. What follows
// depends on the reason: quitting releases the rooted default data, destruction takes the building
// out of what it joined, and unloading its level leaves proxy and designer alone. Other reasons,
// such as a level transition, get no further work here.
void AKRBuildable::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	FKRBackgroundThread::RemoveHandles( *this );

	if( HasAuthority() && mIsLightweightTemporary )
	{
		// The lightweight subsystem owns the instances, and the actor never registered with anything but its proxy.
		if( IsValid( mBlueprintProxy ) )
		{
			mBlueprintProxy->UnregisterBuildable( this );
		}
	}
	else if( endPlayReason == EEndPlayReason::Quit )
	{
		if( mInstanceDataCDO )
		{
			mInstanceDataCDO->RemoveFromRoot();
		}
		if( mBuildableSparseDataCDO )
		{
			mBuildableSparseDataCDO->RemoveFromRoot();
		}
	}
	else if( endPlayReason == EEndPlayReason::Destroyed )
	{
		UnregisterAfterDestruction();
	}
	else if( endPlayReason == EEndPlayReason::RemovedFromWorld )
	{
		// The building's level is unloaded while the world goes on, so it must neither be ticked nor count towards a base any more.
		if( AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() ) )
		{
			Subsystem->RemoveBuildable( this );
		}
		RemoveFromProximitySubsystem( *this );
	}
}

void AKRBuildable::UnregisterAfterDestruction()
{
	if( mHasSetupInstances )
	{
		RemoveInstances();
		// Clearing the flag keeps a second call from removing the instances again.
		mHasSetupInstances = false;
	}

	RemoveFromSubsystem();
	if( mBlueprintDesigner )
	{
		mBlueprintDesigner->OnBuildableDismantledInsideDesigner( this );
	}
	if( IsValid( mBlueprintProxy ) )
	{
		mBlueprintProxy->UnregisterBuildable( this );
	}
	RemoveFromProximitySubsystem( *this );
}

// May be called more than once: the flag is set after the first removal, and only if there was a
// subsystem to remove the building from.
void AKRBuildable::RemoveFromSubsystem()
{
	if( mReplicatedBuiltInsideBlueprintDesigner || mHasBeenRemovedFromSubsystem )
	{
		return;
	}
	if( AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RemoveBuildable( this );
		mHasBeenRemovedFromSubsystem = true;
	}
}

void AKRBuildable::TickFactory( float deltaTime, ELevelTick tickType )
{
	if( tickType != LEVELTICK_ViewportsOnly && IsValid( this ) && GetWorld() )
	{
		Factory_Tick( deltaTime );
	}
}

void AKRBuildable::Factory_Tick( float deltaTime )
{
	if( mHasScriptFactoryTick )
	{
		Factory_ReceiveTick( deltaTime );
	}
}

// A plain building has nothing to give. A class with an output has to override both this and the
// grab, in native code or in content.
bool AKRBuildable::Factory_PeekOutput_Implementation(
	const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const
{
	return false;
}

bool AKRBuildable::Factory_GrabOutput_Implementation(
	UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type )
{
	return false;
}

void AKRBuildable::EnablePrimaryTickFunctions( bool enable )
{
	// Templates live in no world and so have nothing to tick, and a change to them would pass to
	// instances made later.
	if( HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) )
	{
		return;
	}
	SetActorTickEnabled( enable );
	ForEachComponent<UActorComponent>( false, [ enable ]( UActorComponent* component ) { component->SetComponentTickEnabled( enable ); } );
}

// Returns null for a missing recipe and for one without products, so callers need to check only
// the result.
static TSubclassOf<UKRItemDescriptor> FindFirstProduct( TSubclassOf<UKRRecipe> recipe )
{
	if( !IsValid( recipe.Get() ) )
	{
		return nullptr;
	}
	const TArray<FItemAmount>& Products = recipe.GetDefaultObject()->GetProducts();
	return Products.IsEmpty() ? nullptr : Products[ 0 ].ItemClass;
}

TSubclassOf<UKRItemDescriptor> AKRBuildable::GetBuiltWithDescriptor() const { return FindFirstProduct( mBuiltWithRecipe ); }

TSubclassOf<AKRBuildable> AKRBuildable::GetBuildableClassFromRecipe( TSubclassOf<UKRRecipe> recipe )
{
	UClass* const Product = FindFirstProduct( recipe );
	if( !Product || !Product->IsChildOf<UKRBuildingDescriptor>() )
	{
		return nullptr;
	}
	return UKRBuildingDescriptor::GetBuildableClass( Product );
}

// A building can be sampled if it is available itself or, failing that, if the recipe it was built
// with leads to an available one. The second way needs the recipe's building to be the original
// variant, unless the actor is a temporary lightweight.
bool AKRBuildable::CanBeSampled_Implementation()
{
	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	if( !Recipes )
	{
		return false;
	}
	if( Recipes->IsBuildingAvailable( GetClass() ) )
	{
		return true;
	}
	if( !mBuiltWithRecipe )
	{
		return false;
	}
	const TSubclassOf<UKRBuildDescriptor> Descriptor = UKRRecipe::GetDescriptorForRecipe( mBuiltWithRecipe ).Get();
	const TSubclassOf<AKRBuildable> RecipeBuilding = Descriptor ? UKRBuildDescriptor::GetBuildClass( Descriptor ).Get() : nullptr;

	// A lightweight does not store the original variant, but its recipe is that of the original.
	return RecipeBuilding && ( GetIsLightweightTemporary() || RecipeBuilding.Get() == mOriginalBuildableVariant.Get() )
		&& Recipes->IsBuildingAvailable( RecipeBuilding );
}

// Rounds to the nearest number of segments and never goes below 1. With segments of 400, a length
// of 1100 gives 2.75 and thus 3, and 100 gives 0.25 and still 1. A segment length near zero is no
// use as a divisor, so it gives 1 as well.
int32 AKRBuildable::GetCostMultiplierForLength( float totalLength, float costSegmentLength )
{
	return costSegmentLength > UE_KINDA_SMALL_NUMBER ? FMath::Max( FMath::RoundToInt( totalLength / costSegmentLength ), 1 ) : 1;
}

void AKRBuildable::SetBuildableDisplayName( TSubclassOf<AKRBuildable> buildableClass, FText newDisplayName )
{
	if( buildableClass )
	{
		buildableClass.GetDefaultObject()->mDisplayName = MoveTemp( newDisplayName );
	}
}

bool AKRBuildable::ShouldBeConsideredForBase_Implementation() { return true; }

float AKRBuildable::GetConsideredForBaseWeight_Implementation() { return mIsConsideredForBaseWeightValue; }
