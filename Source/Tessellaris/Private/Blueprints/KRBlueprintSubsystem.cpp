/*
 * Starts the blueprint subsystem and drives its work from frame to frame. The server reads the
 * session's blueprints as soon as play begins, while a client waits with its tick switched off
 * until the other subsystems are there. Afterwards most requests only set a flag or add a name,
 * and Tick does the work once per frame. Tick also sends records, checks recipes, starts build
 * effects and carries placements on. The cached headers are shared state: they link a descriptor,
 * by name, to the recipes it needs.
 */
#include "Blueprints/KRBlueprintSubsystem.h"

#include "Blueprints/KRBlueprintCategory.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Character/KRCharacterBase.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Drones/KRDroneStationInfo.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "Factory/KRBuildEffectActor.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "KRWorldSettings.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "WheeledVehicles/KRDockingStationInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintSubsystem )

// These classes are kept out in both directions: the list goes to the collector that gathers
// objects for writing and to the code that creates objects from a stored blueprint.
AKRBlueprintSubsystem::AKRBlueprintSubsystem()
	: mBlacklistedBlueprintCollectClasses( { AKRBuildableSubsystem::StaticClass(), AKRConveyorChainActor::StaticClass(),
		  AKRBuildableBlueprintDesigner::StaticClass(), AKRSubsystem::StaticClass(), AKRWorldSettings::StaticClass(), AKRBlueprintProxy::StaticClass(),
		  AKRPlayerController::StaticClass(), AKRCharacterBase::StaticClass(), AKRDockingStationInfo::StaticClass(), AKRDroneStationInfo::StaticClass(),
		  AKRTrainStationIdentifier::StaticClass() } )
{
	PrimaryActorTick.bCanEverTick = true;
}

AKRBlueprintSubsystem* AKRBlueprintSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mBlueprintSubsystem ); }

AKRBlueprintSubsystem* AKRBlueprintSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mBlueprintSubsystem );
}

void AKRBlueprintSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBlueprintSubsystem, mBlueprintCategoryRecords );
	DOREPLIFETIME( AKRBlueprintSubsystem, mNumCategoryChanges );
	DOREPLIFETIME( AKRBlueprintSubsystem, mServerManifest );
}

// --- Lifecycle ---

void AKRBlueprintSubsystem::BeginPlay()
{
	Super::BeginPlay();
	Init();
}

void AKRBlueprintSubsystem::Init()
{
	// The flag is set at the very end of ReadSessionBlueprints.
	if( mHasInitialized )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "BlueprintSubsystem Init Called after already Initialized!" ) );
		return;
	}
	if( HasAuthority() )
	{
		ReadSessionBlueprints();
		return;
	}
	// A client's folder is named after the session, and its icons and recipes come from other subsystems.
	SetActorTickEnabled( false );
	UKRWhenReady::Call( this,
		[ this ]( UKRWhenReady::FAllSubsystems )
		{
			SetActorTickEnabled( true );
			// Designers and buildings may have arrived on the client before the subsystems were
			// ready, so those that exist already are picked up now.
			for( TActorIterator<AKRBuildableBlueprintDesigner> It( GetWorld() ); It; ++It )
			{
				AddBlueprintDesigner( *It );
			}
			FindBuildingsThatAwaitEffects();
			ReadSessionBlueprints();
		} );
}

void AKRBlueprintSubsystem::ReadSessionBlueprints()
{
	// The folder must be set before the handler is bound, because OnSessionNameChanged takes the
	// current value as the old folder.
	mSessionFolder = GetSessionBlueprintPath();
	AKRGameState::Get( GetWorld() )->OnSessionNameChanged.AddUniqueDynamic( this, &AKRBlueprintSubsystem::OnSessionNameChanged );

	GenerateManifest();
	CreateBlueprintCategoriesFromRecords();
	RefreshBlueprintsAndDescriptors();
	GenerateClientServerManifestDiff();
	mHasInitialized = true;
}

void AKRBlueprintSubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	// Only the server rebuilds the records, which clients receive by replication together with the
	// counter. The flag is cleared on both sides.
	if( mRecordDataIsDirty && HasAuthority() )
	{
		ListUnlistedBlueprints();
		RebuildCategoryRecordsFromDescriptors( mBlueprintCategoryRecords );
		++mNumCategoryChanges;
	}
	mRecordDataIsDirty = false;
	if( mBlueprintDescriptorsRequireRefresh )
	{
		RefreshBlueprintsAndDescriptors();
		mBlueprintDescriptorsRequireRefresh = false;
		// A full refresh makes the refresh of single blueprints needless, so their names are
		// dropped.
		mBlueprintsToRefresh.Reset();
	}
	if( !mBlueprintsToRefresh.IsEmpty() )
	{
		// The list is emptied before the loop starts, so a name that is added during a refresh
		// waits for the next frame and does not disturb the iteration.
		for( const FString& Name : std::exchange( mBlueprintsToRefresh, {} ) )
		{
			RefreshBlueprint( Name );
		}
		RefreshBlueprintRecipeRequirements();
	}
	SendBlueprintRecords( deltaSeconds );

	constexpr float SecondsBetweenRecipeChecks = 2.f;
	mTimeSinceLastRecipeCheck += deltaSeconds;
	// Recipes can become available during play, so the answer is checked again regularly. The
	// comparison is strict: with frames of 0.5 seconds, the fourth reaches 2.0 and does nothing,
	// and the fifth reaches 2.5, checks and starts again from zero.
	if( mTimeSinceLastRecipeCheck > SecondsBetweenRecipeChecks )
	{
		RefreshBlueprintRecipeRequirements();
		mTimeSinceLastRecipeCheck = 0.f;
	}
	StartBuildEffects( deltaSeconds );
	ContinuePlacements();
	if( !HasAuthority() )
	{
		RequestMissingBlueprints();
	}
}

void AKRBlueprintSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// Placements that are still under way are dropped and not finished.
	mPlacements.Empty();
	if( mBlueprintWorld )
	{
		ClearBlueprintWorld();
		// The engine was not told of this world when it was created, so it is not told of its end
		// either.
		mBlueprintWorld->DestroyWorld( false );
		mBlueprintWorld = nullptr;
	}
}

void AKRBlueprintSubsystem::OnSessionNameChanged( const FString& sessionName )
{
	// Installs the new folder and keeps the old one in a single step. If the new name leads to the
	// same folder, nothing else happens.
	const FString OldFolder = std::exchange( mSessionFolder, GetSessionBlueprintPath() );
	if( OldFolder != mSessionFolder )
	{
		// The files are copied first, so that they are in the new folder when the manifest is
		// made. The descriptors follow in a later Tick through the flag.
		CopyMissingFiles( OldFolder, mSessionFolder );
		GenerateManifest();
		GenerateClientServerManifestDiff();
		mBlueprintDescriptorsRequireRefresh = true;
	}
}

// --- Recipe requirements ---

bool AKRBlueprintSubsystem::AreRecipeRequirementsMetForBlueprint( const FBlueprintHeader& header ) const
{
	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	// A recipe is missing unless it is available or builds something derived from an ignored
	// class. A recipe without a building cannot be excused that way, and without a recipe manager
	// the ignored classes alone decide. A header without recipes meets the requirements.
	const auto IsMissing = [ & ]( const TSubclassOf<UKRRecipe>& recipe )
	{
		if( Recipes && Recipes->IsRecipeAvailable( recipe ) )
		{
			return false;
		}
		const UClass* const Building = AKRBuildable::GetBuildableClassFromRecipe( recipe );
		return !Building
			|| !mIgnoreRecipeRequirements.ContainsByPredicate( [ Building ]( const UClass* ignored ) { return ignored && Building->IsChildOf( ignored ); } );
	};
	return !header.Recipes.ContainsByPredicate( IsMissing );
}

void AKRBlueprintSubsystem::RefreshBlueprintRecipeRequirements()
{
	// The map points into mCachedHeaders, so that array must not change before the loop below
	// ends. A descriptor without a cached header keeps the state it had.
	TMap<FString, const FBlueprintHeader*> HeadersByName;
	for( const FBlueprintHeader& Header : mCachedHeaders )
	{
		HeadersByName.Add( Header.BlueprintName, &Header );
	}
	for( UKRBlueprintDescriptor* const Descriptor : mAllBlueprintDescriptors )
	{
		if( const FBlueprintHeader* const Header = HeadersByName.FindRef( Descriptor->GetItemNameFromInstanceAsString() ) )
		{
			Descriptor->SetRecipeRequirementsAreMet( AreRecipeRequirementsMetForBlueprint( *Header ) );
		}
	}
}

// --- What others ask for ---

const FBlueprintHeader* AKRBlueprintSubsystem::FindCachedHeader( const FString& name ) const
{
	// FString compares without regard to case, so 'Tower' also finds 'tower'. The result points
	// into the array and may dangle once a header is added or removed.
	return mCachedHeaders.FindByPredicate( [ &name ]( const FBlueprintHeader& header ) { return header.BlueprintName == name; } );
}

void AKRBlueprintSubsystem::UpdateCachedHeader( const FBlueprintHeader& header )
{
	if( const FBlueprintHeader* const Cached = FindCachedHeader( header.BlueprintName ) )
	{
		*const_cast<FBlueprintHeader*>( Cached ) = header;
	}
	else
	{
		// Reached only if no header has this name, which keeps the names unique here. Adding may
		// move the array and so invalidates pointers that FindCachedHeader returned earlier.
		mCachedHeaders.Add( header );
	}
}

void AKRBlueprintSubsystem::SetActiveBlueprintHologramDescriptor( UKRBlueprintDescriptor* desc )
{
	mActiveBlueprintDescriptor = UKRBlueprintDescriptor::RequireBuildable( desc );
}

AKRBuildableBlueprintDesigner* AKRBlueprintSubsystem::IsLocationInsideABlueprintDesigner( const FVector& location ) const
{
	// The list can hold designers that are no longer valid, so validity is tested before the
	// location. If several contain the location, the first in the list wins.
	const TObjectPtr<AKRBuildableBlueprintDesigner>* const Found = mAllBlueprintDesigners.FindByPredicate(
		[ &location ]( const AKRBuildableBlueprintDesigner* designer ) { return IsValid( designer ) && designer->IsLocationInsideDesigner( location ); } );
	return Found ? Found->Get() : nullptr;
}
