/*
 * Assembles a trading post from child holograms: two generators, a storage, a hub terminal and a
 * work bench. GetPartRecipe ties each child name to a recipe of the post's default object, and
 * spawning, the check of construct messages and placement all go through it. SetupComponent keeps
 * copies of the location components, which OnHologramTransformUpdated uses to carry the parts
 * along whenever the post moves. Construct then sorts the finished parts into the post's fields by
 * their class.
 */
#include "Hologram/KRTradingPostHologram.h"

#include "Buildables/KRBuildableGenerator.h"
#include "Buildables/KRBuildableHubTerminal.h"
#include "Buildables/KRBuildableTradingPost.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Engine/SCS_Node.h"
#include "Engine/SimpleConstructionScript.h"
#include "Engine/World.h"
#include "Hologram/KRFactoryDisqualifiers.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRTutorialIntroManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTradingPostHologram )

namespace TradingPostPart
{
	// These names are the keys of the children. The place in this array is also the index in
	// mGeneratorHolograms, so the two have to stay in step.
	constexpr const TCHAR* Generators[] = { TEXT( "Generator0" ), TEXT( "Generator1" ) };
	constexpr const TCHAR* Storage = TEXT( "Storage" );
	constexpr const TCHAR* HubTerminal = TEXT( "HubTerminal" );
	constexpr const TCHAR* WorkBench = TEXT( "WorkBench" );

	static bool IsGenerator( FName name ) { return name == Generators[ 0 ] || name == Generators[ 1 ]; }
}

void AKRTradingPostHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTradingPostHologram, mGeneratorHolograms );
	DOREPLIFETIME( AKRTradingPostHologram, mStorageHologram );
	DOREPLIFETIME( AKRTradingPostHologram, mHubTerminalHologram );
	DOREPLIFETIME( AKRTradingPostHologram, mWorkBenchHologram );
}

// --- Set-up ---

TSubclassOf<UKRRecipe> AKRTradingPostHologram::GetPartRecipe( FName name ) const
{
	// The recipes come from the default object of the build class, so the answer is the same
	// before anything is built.
	const AKRBuildableTradingPost* const Defaults = CastChecked<AKRBuildableTradingPost>( mBuildClass.GetDefaultObject() );
	if( TradingPostPart::IsGenerator( name ) )
	{
		return Defaults->mDefaultGeneratorRecipe;
	}
	if( name == TradingPostPart::Storage )
	{
		return Defaults->mDefaultStorageRecipe;
	}
	if( name == TradingPostPart::HubTerminal )
	{
		return Defaults->mDefaultHubTerminalRecipe;
	}
	// A name that is no part gets null, which GetAllowedChildClass turns into a refusal. A known
	// part whose recipe is unset gives null as well.
	return name == TradingPostPart::WorkBench ? Defaults->mDefaultWorkBenchRecipe : nullptr;
}

void AKRTradingPostHologram::SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	Super::SpawnChildren( hologramOwner, spawnLocation, hologramInstigator );

	const auto SpawnPart = [ & ]( FName name, bool isVisible )
	{
		// The cast gives null when no buildable hologram comes back, so the code that uses the
		// parts later has to test for it.
		AKRBuildableHologram* const Part = Cast<AKRBuildableHologram>(
			SpawnChildHologramFromRecipe( this, name, GetPartRecipe( name ), hologramOwner, spawnLocation ) );
		if( Part )
		{
			// A part stands where the post's location component puts it, so it is not asked to
			// find a floor of its own.
			Part->SetNeedsValidFloor( false );
			if( !isVisible )
			{
				Part->HideHologram( false );
			}
		}
		return Part;
	};

	const AKRBuildableTradingPost* const Defaults = CastChecked<AKRBuildableTradingPost>( mBuildClass.GetDefaultObject() );
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( hologramOwner );
	// Without a tutorial manager the level is -1, below any visibility level from 0 upwards. A
	// part with level 0 is then hidden, while the terminal and the work bench show regardless.
	const int32 Level = Tutorial ? Tutorial->GetTradingPostLevel() : -1;
	// Without a generator recipe the loop does not run and both entries stay as they were.
	for( int32 Index = 0; Index < 2 && Defaults->mDefaultGeneratorRecipe; ++Index )
	{
		const bool IsVisible = Level >= Defaults->GetGeneratorVisibilityLevel( Index );
		mGeneratorHolograms[ Index ] = Cast<AKRFactoryHologram>( SpawnPart( TradingPostPart::Generators[ Index ], IsVisible ) );
	}
	mStorageHologram = SpawnPart( TradingPostPart::Storage, Level >= Defaults->mStorageVisibilityLevel );
	mHubTerminalHologram = SpawnPart( TradingPostPart::HubTerminal, true );
	mWorkBenchHologram = SpawnPart( TradingPostPart::WorkBench, true );
}

USceneComponent* AKRTradingPostHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	const auto CopyLocation = [ & ]
	{
		// The copy needs its attachment and registration to yield a world transform that moves
		// with the hologram.
		USceneComponent* const Copy = DuplicateComponent( attachParent, CastChecked<USceneComponent>( componentTemplate ), componentName );
		Copy->SetupAttachment( attachParent, attachSocketName );
		Copy->RegisterComponent();
		return Copy;
	};

	if( componentName == TEXT( "Generator1Location" ) || componentName == TEXT( "Generator2Location" ) )
	{
		// The position in this array follows the order in which the components are set up, not the
		// number in their names. OnHologramTransformUpdated pairs it by index with
		// mGeneratorHolograms.
		mGeneratorLocations.Add( CopyLocation() );
	}
	else if( componentName == TEXT( "StorageLocation" ) )
	{
		mStorageLocation = CopyLocation();
	}
	else if( componentName == TEXT( "HubTerminalLocation" ) )
	{
		mHubTerminalLocation = CopyLocation();
	}
	else if( componentName == TEXT( "WorkBenchLocation" ) )
	{
		mWorkBenchLocation = CopyLocation();
	}
	return Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
}

void AKRTradingPostHologram::ConfigureMainMeshComponent( UStaticMeshComponent* mainMeshComponent )
{
	UBlueprintGeneratedClass* const ContentClass = Cast<UBlueprintGeneratedClass>( mBuildClass.Get() );
	if( !ContentClass || !ContentClass->SimpleConstructionScript )
	{
		return;
	}
	for( const USCS_Node* const Node : ContentClass->SimpleConstructionScript->GetAllNodes() )
	{
		// The legs are found through the construction script of the Blueprint because components
		// added there do not exist on the class default object. Asking for the actual template
		// respects values that a derived Blueprint overrides.
		if( UKRFactoryLegsComponent* const Legs = Cast<UKRFactoryLegsComponent>( Node->GetActualComponentTemplate( ContentClass ) ) )
		{
			SetupComponent( mainMeshComponent, Legs, Node->GetVariableName(), Node->AttachToName );
		}
	}
}

// --- Placement ---

void AKRTradingPostHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	Super::SetHologramLocationAndRotation( hitResult );
	// The parts are moved after the base has settled the post, since they take their places from
	// its new transform.
	OnHologramTransformUpdated();
}

void AKRTradingPostHologram::OnHologramTransformUpdated()
{
	const auto Follow = []( AKRHologram* part, const USceneComponent* location )
	{
		// Either side may be missing: a part that was not spawned, or a location that the
		// Blueprint lacks. The part then stays where it is.
		if( part && location )
		{
			part->SetActorTransform( location->GetComponentTransform() );
		}
	};
	for( int32 Index = 0; Index < mGeneratorLocations.Num(); ++Index )
	{
		Follow( mGeneratorHolograms[ Index ], mGeneratorLocations[ Index ] );
	}
	Follow( mStorageHologram, mStorageLocation );
	Follow( mHubTerminalHologram, mHubTerminalLocation );
	Follow( mWorkBenchHologram, mWorkBenchLocation );
}

void AKRTradingPostHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
	if( GameState && GameState->IsTradingPostBuilt() )
	{
		AddConstructDisqualifier( UKRCDUniqueBuilding::StaticClass() );
	}
	if( !HasAllParts() )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

// --- The construct message ---

TSubclassOf<AKRHologram> AKRTradingPostHologram::GetAllowedChildClass( FName childName ) const
{
	// A child is refused unless its name has a recipe, so a message cannot bring in parts under
	// other names.
	if( !GetPartRecipe( childName ) )
	{
		return nullptr;
	}
	return TradingPostPart::IsGenerator( childName ) ? AKRFactoryHologram::StaticClass() : AKRBuildableHologram::StaticClass();
}

void AKRTradingPostHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	// The parts are put back on the post's own locations, whatever places the message gave them.
	OnHologramTransformUpdated();

	// A child that a message has replaced starts with the floor rule of its class.
	for( AKRHologram* const Child : mChildren )
	{
		CastChecked<AKRBuildableHologram>( Child )->SetNeedsValidFloor( false );
	}
}

bool AKRTradingPostHologram::HasAllParts() const
{
	// One disabled child, or one whose recipe differs from what its name calls for, makes this
	// false. A child named Storage with the work bench recipe fails, for example.
	return !mChildren.ContainsByPredicate(
		[ this ]( const AKRHologram* child ) { return child->IsDisabled() || child->GetRecipe() != GetPartRecipe( child->GetNameWithinParent() ); } );
}

// --- Construction ---

void AKRTradingPostHologram::PreConfigureActor( AKRBuildable* inBuildable )
{
	Super::PreConfigureActor( inBuildable );

	const AKRBuildableTradingPost* const TradingPost = CastChecked<AKRBuildableTradingPost>( inBuildable );
	for( int32 Index = 0; Index < 2; ++Index )
	{
		if( mGeneratorHolograms[ Index ] )
		{
			// A generator that the post keeps invisible plays no build effect. The answer comes
			// from the actual building here, not from the level read in SpawnChildren.
			mGeneratorHolograms[ Index ]->SetSkipBuildEffect( !TradingPost->GetGeneratorVisibility( Index ) );
		}
	}
	if( mStorageHologram )
	{
		mStorageHologram->SetSkipBuildEffect( !TradingPost->GetStorageVisibility() );
	}
}

AActor* AKRTradingPostHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AKRBuildableTradingPost* const TradingPost = CastChecked<AKRBuildableTradingPost>( Super::Construct( out_children, constructionID ) );
	for( AActor* const Part : out_children )
	{
		// Built actors are told apart by class. The test for a recipe keeps an unset one from
		// matching, and if two recipes make the same class, the earlier branch takes the part.
		const auto IsMadeBy = [ Part ]( TSubclassOf<UKRRecipe> recipe )
		{ return recipe && Part->GetClass() == AKRBuildable::GetBuildableClassFromRecipe( recipe ); };
		if( IsMadeBy( TradingPost->mDefaultGeneratorRecipe ) )
		{
			TradingPost->mGenerators.Add( CastChecked<AKRBuildableGenerator>( Part ) );
		}
		else if( IsMadeBy( TradingPost->mDefaultStorageRecipe ) )
		{
			TradingPost->mStorage = CastChecked<AKRBuildable>( Part );
		}
		else if( IsMadeBy( TradingPost->mDefaultHubTerminalRecipe ) )
		{
			TradingPost->mHubTerminal = CastChecked<AKRBuildableHubTerminal>( Part );
			// The terminal also points back to its post.
			TradingPost->mHubTerminal->mTradingPost = TradingPost;
		}
		else if( IsMadeBy( TradingPost->mDefaultWorkBenchRecipe ) )
		{
			TradingPost->mWorkBench = CastChecked<AKRBuildable>( Part );
		}
	}
	// Both calls wait until the loop has stored the parts in the post.
	TradingPost->SetupSubBuildingsDismantleRedirect();
	TradingPost->UpdateSubBuildingsVisibility();
	return TradingPost;
}
