/*
 * Owns what the drawing of conveyor items needs: lookup tables keyed by chain, and a group of mesh
 * buckets for each known item class. Chains hand in and withdraw their tables through queues,
 * which a tick empties before it draws. The static functions find the subsystem through the world
 * settings, where BeginPlay enters it and EndPlay takes it out. Item classes are collected once,
 * as soon as the schematic manager has begun play.
 */
#include "Conveyors/KRConveyorItemSubSystem.h"

#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorInstanceMeshBucket.h"
#include "Conveyors/KRConveyorVisibilityMesh.h"
#include "Engine/StaticMesh.h"
#include "EngineUtils.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/PlayerController.h"
#include "HAL/IConsoleManager.h"
#include "KRWorldSettings.h"
#include "Progression/KRSchematicManager.h"
#include "Resources/KRResourceSettings.h"
#include "UObject/UObjectHash.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorItemSubSystem )

static TAutoConsoleVariable<int32> CVarConveyorItemFrequency(
	TEXT( "QVT.Conveyor.Frequency" ), 0, TEXT( "How many times in a second the items on conveyors are moved on screen. 0 means in every frame." ) );

AKRConveyorItemSubsystem::AKRConveyorItemSubsystem()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );
	bReplicates = false;
	SetHidden( false );

	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bAllowTickOnDedicatedServer = false;
	PrimaryActorTick.EndTickGroup = TG_DuringPhysics;
}

AKRConveyorItemSubsystem* AKRConveyorItemSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mConveyorItemSubsystem );
}

AKRConveyorItemSubsystem* AKRConveyorItemSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mConveyorItemSubsystem );
}

void AKRConveyorItemSubsystem::BeginPlay()
{
	Super::BeginPlay();
	if( AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() ) )
	{
		// AddLookupTable finds the subsystem through this pointer, so it must be set before the
		// chains below build their tables.
		Settings->mConveyorItemSubsystem = this;
	}

	// The items are drawn after the factory has moved them. The factory has a tick function of its own.
	if( AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		PrimaryActorTick.AddPrerequisite( Buildables, Buildables->GetFactoryTickFunction() );
	}
	// This does nothing if the schematic manager has not begun play yet; Tick then tries again.
	InitializeConveyorItems();

	// The chains that are older than the subsystem had nobody to hand their tables to.
	for( TActorIterator<AKRConveyorChainActor> It( GetWorld() ); It; ++It )
	{
		It->BuildLUT();
	}
}

void AKRConveyorItemSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Chains and conveyors must report to a later subsystem again.
	for( TActorIterator<AKRConveyorChainActor> It( GetWorld() ); It; ++It )
	{
		It->mHasLookupTable = false;
	}
	// Moves the reports that still wait in the queue to the active list, so that the loop below
	// resets their flags as well.
	TakeReportedConveyors();
	for( const TWeakObjectPtr<const UKRConveyorVisibilityMesh>& Active : mActiveConveyors )
	{
		if( Active.IsValid() )
		{
			Active->mIsReported = false;
		}
	}

	Super::EndPlay( endPlayReason );
	AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() );
	// A different subsystem may be registered by now, and its entry must stay.
	if( Settings && Settings->mConveyorItemSubsystem == this )
	{
		Settings->mConveyorItemSubsystem = nullptr;
	}
}

void AKRConveyorItemSubsystem::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	UpdateTickInterval();
	InitializeConveyorItems();
	// Removals go before additions. A chain that withdraws its table and hands in a new one
	// between two ticks thus keeps the new one.
	CleanupLookupTables();
	AddNewLookupTables();
	Update();
}

void AKRConveyorItemSubsystem::UpdateTickInterval()
{
	const int32 Frequency = CVarConveyorItemFrequency.GetValueOnGameThread();
	// A frequency of 20 gives 0.05 seconds. Zero and negative numbers give 0, which means a tick
	// in every frame and avoids a division by zero.
	const float Interval = Frequency > 0 ? 1.f / Frequency : 0.f;
	if( !FMath::IsNearlyEqual( GetActorTickInterval(), Interval, UE_SMALL_NUMBER ) )
	{
		UE_LOG( LogTemp, Log, TEXT( "TargetTickRate %f" ), Interval );
		SetActorTickInterval( Interval );
	}
}

const APawn* AKRConveyorItemSubsystem::FindViewer() const
{
	// Distances are measured from the pawn of the first player only. Without a pawn the result is
	// null and Update draws nothing new.
	const APlayerController* const Controller = GetWorld()->GetFirstPlayerController();
	return Controller ? Controller->GetPawn() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Lookup tables

void AKRConveyorItemSubsystem::AddLookupTable( AKRConveyorChainActor* chain, FConveyorLookupTable table )
{
	if( AKRConveyorItemSubsystem* const Subsystem = Get( chain->GetWorld() ) )
	{
		// The table waits here for the next tick, so mLookupTables does not change while an update
		// reads it. Without a subsystem the table is dropped, and BeginPlay asks the chains to
		// build theirs again.
		Subsystem->mPendingTables.Enqueue( FPendingLookupTable{ chain, MoveTemp( table ) } );
	}
}

void AKRConveyorItemSubsystem::RemoveChainActorFromLookupTable( AKRConveyorChainActor* chain )
{
	if( AKRConveyorItemSubsystem* const Subsystem = Get( chain->GetWorld() ) )
	{
		Subsystem->mPendingTableRemovals.Enqueue( chain );
		// The flag falls at once although the table stays in the map until the next tick, so
		// FindTableToDraw stops using it right away.
		chain->mHasLookupTable = false;
	}
}

void AKRConveyorItemSubsystem::CleanupLookupTables()
{
	for( const AKRConveyorChainActor* Chain = nullptr; mPendingTableRemovals.Dequeue( Chain ); )
	{
		// The pointer serves only as a key here.
		mLookupTables.Remove( Chain );
	}
}

void AKRConveyorItemSubsystem::AddNewLookupTables()
{
	for( FPendingLookupTable Pending; mPendingTables.Dequeue( Pending ); )
	{
		// A table whose chain has gone in the meantime is dropped.
		if( AKRConveyorChainActor* const Chain = Pending.ChainActor.Get() )
		{
			mLookupTables.Add( Chain, MoveTemp( Pending.Table ) );
			// The flag promises an entry in mLookupTables, which FindTableToDraw looks up with
			// FindChecked. It may therefore be set only after the table has been added.
			Chain->mHasLookupTable = true;
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Item classes

void AKRConveyorItemSubsystem::InitializeConveyorItems()
{
	// Once mIsInitialized is set, the manager is not looked up any more and the function returns
	// below.
	const AKRSchematicManager* const Schematics = mIsInitialized ? nullptr : AKRSchematicManager::Get( GetWorld() );
	if( !Schematics || !Schematics->HasActorBegunPlay() )
	{
		return;
	}
	// Added outside the loop, so that the filters there do not apply to it.
	LazyAddConveyorItemOfClass( mLiftHandleItemDesc );

	const UStaticMesh* const DefaultMesh = GetDefault<UKRResourceSettings>()->GetDefaultItemMesh();
	TArray<UClass*> ItemClasses;
	GetDerivedClasses( UKRItemDescriptor::StaticClass(), ItemClasses );
	for( UClass* const ItemClass : ItemClasses )
	{
		// Classes that fail a filter get no group, and the update skips their items. Among them
		// are those that have only the default mesh.
		if( !ItemClass->HasAnyClassFlags( CLASS_Abstract ) && UKRItemDescriptor::CanItemBePickedup( TSubclassOf<UKRItemDescriptor>( ItemClass ) )
			&& UKRItemDescriptor::GetItemMesh( ItemClass ) != DefaultMesh )
		{
			LazyAddConveyorItemOfClass( ItemClass );
		}
	}
	mIsInitialized = true;
	UE_LOG( LogTemp, Log, TEXT( "Initialized %d conveyor items" ), mItemBuckets.Num() );
}

void AKRConveyorItemSubsystem::LazyAddConveyorItemOfClass( TSubclassOf<UKRItemDescriptor> itemClass )
{
	if( itemClass && !mItemIndices.Contains( itemClass.Get() ) )
	{
		// Both arrays grow by one entry together, so the index that mKnownItems returns also fits
		// mItemBuckets. Adding to just one of them would make later classes draw with the wrong
		// mesh.
		mItemIndices.Add( itemClass.Get(), mKnownItems.Add( itemClass ) );
		AddBucket( mItemBuckets.AddDefaulted_GetRef(), UKRItemDescriptor::GetItemMesh( itemClass ) );
	}
}

const FConveyorItemBucketGroup* AKRConveyorItemSubsystem::FindBucketGroup( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	const int32* const Index = mItemIndices.Find( itemClass.Get() );
	// The pointer leads into the array and must not be kept, because adding another item class may
	// move the groups.
	return Index ? &mItemBuckets[ *Index ] : nullptr;
}

void AKRConveyorItemSubsystem::AddBucket( FConveyorItemBucketGroup& group, UStaticMesh* mesh )
{
	UKRConveyorInstanceMeshBucket* const Bucket = NewObject<UKRConveyorInstanceMeshBucket>( this );
	Bucket->SetStaticMesh( mesh );
	Bucket->SetMobility( EComponentMobility::Movable );
	Bucket->SetCastShadow( false );
	Bucket->bAffectDistanceFieldLighting = false;
	Bucket->bAffectDynamicIndirectLighting = false;
	Bucket->bVisibleInRayTracing = false;
	Bucket->SetupAttachment( RootComponent );
	// A new bucket has no items yet and stays hidden until a later Submit hands it some.
	Bucket->SetVisibility( false, true );

	// The scene proxy is created at the registration, with as many instances as the component has by then.
	Bucket->Init( UKRConveyorInstanceMeshBucket::DefaultNumInstances );
	Bucket->RegisterComponent();
	// The position in the array decides which instances a bucket draws, see Submit.
	group.Buckets.Add( Bucket );
}
