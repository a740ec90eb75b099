/*
 * Spawns a hologram from a recipe, replicates it to other players and manages its children, its
 * visibility and its link to the build gun that owns it. SpawnHologramFromRecipe defers the spawn,
 * stores the recipe and the class to build, adds the children and then finishes;
 * PostInitializeComponents and BeginPlay rely on that class being there. Parents pass destruction
 * and hiding down to their children. mCachedClearanceOverlapResults holds the actors whose
 * outlines or overlap results have to be cleared when the hologram goes or its visibility changes.
 */
#include "Hologram/KRHologram.h"

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableRoad.h"
#include "Components/BoxComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Factory/KRFactorySettings.h"
#include "GameFramework/Pawn.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstance.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KROutlineComponent.h"
#include "Resources/KRBuildDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHologram )

const FName AKRHologram::HOLOGRAM_MESH_TAG( TEXT( "HologramMesh" ) );

// False without a blueprint subsystem, for a class that is not a buildable, and for a blacklisted
// class or a descendant of one. Empty entries in the list ban nothing.
static bool IsBuildClassAllowedInDesigner( const UClass& buildClass, UWorld* world )
{
	const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( world );
	return Blueprints && buildClass.IsChildOf( AKRBuildable::StaticClass() )
		&& !Blueprints->mBlacklistedDesignerBuildables.ContainsByPredicate(
			[ &buildClass ]( TSubclassOf<AKRBuildable> banned ) { return banned && buildClass.IsChildOf( banned ); } );
}

AKRHologram::AKRHologram()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	mLoopSound = CreateDefaultSubobject<UAkComponent>( TEXT( "LoopSound" ) );
	mLoopSound->SetupAttachment( RootComponent );
	bReplicates = true;
	bNetLoadOnClient = false; // Only a server can destroy the hologram that a map has by mistake.
	// Starts hidden, so the first SetActorHiddenInGame( false ) counts as a change and reaches the
	// clearance detector and the children.
	SetHidden( true );
}

void AKRHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRHologram, mPlacementMaterialState );
	DOREPLIFETIME( AKRHologram, mIsChanged );
	DOREPLIFETIME( AKRHologram, mConstructionInstigator );
	DOREPLIFETIME( AKRHologram, mBuildClass );
	DOREPLIFETIME( AKRHologram, mScrollRotation );
	// SetRecipe allows a single change, made before the spawn finishes, so sending the recipe with
	// the first update is enough.
	DOREPLIFETIME_CONDITION( AKRHologram, mRecipe, COND_InitialOnly );
}

bool AKRHologram::IsNetRelevantFor( const AActor* realViewer, const AActor* viewTarget, const FVector& srcLocation ) const
{
	const AKRBuildGun* const BuildGun = GetOwningBuildGun();
	// The viewer who holds the build gun is not sent this hologram, while other viewers get it at
	// any distance.
	return BuildGun ? viewTarget != BuildGun->GetOwner() : Super::IsNetRelevantFor( realViewer, viewTarget, srcLocation );
}

// --- Spawning ---

bool AKRHologram::CanSpawnHologramFromRecipe( TSubclassOf<UKRRecipe> recipe )
{
	const TSubclassOf<UKRBuildDescriptor> Descriptor = recipe ? UKRRecipe::GetDescriptorForRecipe( recipe ).Get() : nullptr;
	return Descriptor && UKRBuildDescriptor::GetBuildClass( Descriptor ) && UKRBuildDescriptor::GetHologramClass( Descriptor );
}

// hologramOwner must not be null, since it supplies the world and becomes the owner through which
// the build gun is found later. A missing build class or hologram class gives null and a warning.
AKRHologram* AKRHologram::SpawnHologramFromRecipe( TSubclassOf<UKRRecipe> inRecipe, AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	const TSubclassOf<UKRBuildDescriptor> Descriptor = UKRRecipe::GetDescriptorForRecipe( inRecipe ).Get();
	const TSubclassOf<AActor> BuildClass = Descriptor ? UKRBuildDescriptor::GetBuildClass( Descriptor ) : nullptr;
	if( !BuildClass )
	{
		UE_LOG( LogBuildGun, Warning, TEXT( "SpawnHologramFromRecipe, no build class was provided. Recipe: %s" ), *GetNameSafe( inRecipe.Get() ) );
		return nullptr;
	}

	UWorld* const World = hologramOwner->GetWorld();
	const FTransform Transform( spawnLocation );
	UClass* const HologramClass = UKRBuildDescriptor::GetHologramClass( Descriptor );
	AKRHologram* const Hologram = HologramClass
		? World->SpawnActorDeferred<AKRHologram>( HologramClass, Transform, hologramOwner, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn )
		: nullptr;
	if( !Hologram )
	{
		UE_LOG( LogBuildGun, Warning, TEXT( "SpawnHologramFromRecipe, no hologram class specified for build class '%s'." ), *BuildClass->GetName() );
		return nullptr;
	}

	// What is set from here to FinishSpawning is in place when PostInitializeComponents runs,
	// which destroys a hologram without a build class. The instigator also has to come before
	// SpawnChildren, because AddChild copies it into the child.
	Hologram->mConstructionInstigator = hologramInstigator;
	Hologram->SetRecipe( inRecipe );
	Hologram->mBuildClass = BuildClass;
	Hologram->mCanBePlacedInBlueprintDesigner = IsBuildClassAllowedInDesigner( *BuildClass.Get(), World );

	AKRBlueprintHologram* const BlueprintHologram = Cast<AKRBlueprintHologram>( Hologram );
	// The descriptor is read through the owner's build state, so a blueprint hologram without an
	// owning build gun is given none here.
	if( const UKRBuildGunStateBuild* const BuildState = BlueprintHologram ? Hologram->GetOwningBuildState() : nullptr )
	{
		BlueprintHologram->SetBlueprintDescriptor( BuildState->GetActiveBlueprintDescriptor() );
	}

	Hologram->SpawnChildren( hologramOwner, spawnLocation, hologramInstigator );
	Hologram->FinishSpawning( Transform );
	UKRBlueprintFunctionLibrary::ApplyDefaultColorPrimitiveData( Hologram );
	return Hologram;
}

AKRHologram* AKRHologram::SpawnChildHologramFromRecipe(
	AKRHologram* parent, FName hologramName, TSubclassOf<UKRRecipe> recipe, AActor* hologramOwner, FVector spawnLocation )
{
	check( parent );
	AKRHologram* const Child = recipe ? SpawnHologramFromRecipe( recipe, hologramOwner, spawnLocation ) : nullptr;
	if( Child )
	{
		// The child has finished spawning by now, so code that runs during its spawn cannot read
		// its parent or its name yet.
		parent->AddChild( Child, hologramName );
	}
	return Child;
}

void AKRHologram::SetRecipe( TSubclassOf<UKRRecipe> recipe )
{
	check( recipe && !mRecipe );
	mRecipe = recipe;
}

TSubclassOf<UKRItemDescriptor> AKRHologram::GetItemDescriptor() const
{
	const TArray<FItemAmount> Products = UKRRecipe::GetProducts( mRecipe );
	check( Products.Num() == 1 );
	return Products[ 0 ].ItemClass;
}

void AKRHologram::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	// Tested on the authority alone, as a client gets mBuildClass by replication and tests it in
	// PostNetReceive.
	if( HasAuthority() && !mBuildClass )
	{
		UE_LOG( LogHologram, Error, TEXT( "%s has no class to build, so it is destroyed. Only a recipe can spawn a hologram." ), *GetName() );
		Destroy();
	}
}

void AKRHologram::PostNetReceive()
{
	Super::PostNetReceive();
	if( !mBuildClass || !CanSpawnHologramFromRecipe( mRecipe ) )
	{
		UE_LOG( LogHologram, Warning, TEXT( "%s is not shown, because this client's content lacks its building or its recipe." ), *GetName() );
		// Forced, because a client may not otherwise destroy an actor over which the server has
		// authority.
		Destroy( true );
	}
}

void AKRHologram::BeginPlay()
{
	check( mBuildClass );
	Super::BeginPlay();

	// The assignment replaces the whole list, so a subclass has to add its own classes after
	// Super::BeginPlay, as AKRGenericBuildableHologram does.
	mValidHitClasses = { AKRBuildableFoundation::StaticClass(), AKRBuildableRailroadTrack::StaticClass(), AKRBuildableRoad::StaticClass(),
		AKRBuildableBlueprintDesigner::StaticClass() };

	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	mValidPlacementMaterial = mUseSimplifiedHologramMaterial ? Settings.mDefaultValidPlacementMaterialSimplified : Settings.mDefaultValidPlacementMaterial;
	mInvalidPlacementMaterial = Settings.mDefaultInvalidPlacementMaterial;

	SetupComponents();
	SetMaterialState( mPlacementMaterialState );

	if( Settings.mHologramLoopSound )
	{
		mLoopSound->AkAudioEvent = Settings.mHologramLoopSound;
		mLoopSound->PostAssociatedAkEvent();
	}

	if( HasAuthority() )
	{
		// Nothing may be built from a hologram that has never been validated.
		AddConstructDisqualifier( UKRCDInitializing::StaticClass() );
		SetReplicateMovement( true );
	}

	InitializeClearanceData();
	PostInitializeClearanceData();
}

void AKRHologram::Destroyed()
{
	ForEachChild( []( AKRHologram& child ) { child.Destroy(); } );
	mChildren.Empty();
	mChildrenNameLookupMap.Empty();

	if( UKROutlineComponent* const Outline = GetBuilderOutline() )
	{
		for( const auto& Cached : mCachedClearanceOverlapResults )
		{
			if( IsValid( Cached.Key ) )
			{
				Outline->HideOutline( Cached.Key );
			}
		}
	}
	Super::Destroyed();
}

void AKRHologram::ReplaceHologram( AKRHologram* hologram, bool snapTransform )
{
	SetScrollRotateValue( hologram->GetScrollRotateValue() );
	if( snapTransform )
	{
		SetActorTransform( hologram->GetActorTransform() );
	}
}

// --- Children ---

void AKRHologram::AddChild( AKRHologram* child, FName name )
{
	const AKRHologram* const Namesake = FindChildHologramByName( name );
	// A name is taken only while its child is valid. After that child is destroyed the name can be
	// used again, and the map then points to the new child.
	checkf( !IsValid( Namesake ), TEXT( "AKRHologram::AddChild called for two children holograms with the same name %s. Holograms: %s vs %s" ),
		*name.ToString(), *GetNameSafe( Namesake ), *child->GetName() );

	child->mParent = this;
	child->mHologramNameWithinParent = name;
	child->mConstructionInstigator = mConstructionInstigator;
	mChildren.Add( child );
	mChildrenNameLookupMap.Add( name, child );
}

// Num() is read again on each round, so a child added by the function is visited in the same walk.
// Destroyed children can still be in the array and are skipped.
void AKRHologram::ForEachChild( TFunctionRef<void( AKRHologram& )> function ) const
{
	// The function may make this hologram spawn another child.
	for( int32 Index = 0; Index < mChildren.Num(); ++Index )
	{
		if( IsValid( mChildren[ Index ] ) )
		{
			function( *mChildren[ Index ] );
		}
	}
}

void AKRHologram::ForEachEnabledChild( TFunctionRef<void( AKRHologram& )> function ) const
{
	ForEachChild(
		[ &function ]( AKRHologram& child )
		{
			if( !child.mIsDisabled )
			{
				function( child );
			}
		} );
}

void AKRHologram::ForEachInTree( TFunctionRef<void( AKRHologram& )> function )
{
	function( *this );
	ForEachChild( [ &function ]( AKRHologram& child ) { child.ForEachInTree( function ); } );
}

// --- Hiding ---

void AKRHologram::SetActorHiddenInGame( bool newHidden )
{
	// This has to run before the base call, which updates IsHidden() and would make the two values
	// equal. Setting the current state again skips the block.
	if( newHidden != IsHidden() )
	{
		if( IsValid( mClearanceDetector ) )
		{
			mClearanceDetector->SetCollisionEnabled( newHidden ? ECollisionEnabled::NoCollision : ECollisionEnabled::QueryOnly );
		}
		// Showing a parent keeps a disabled child hidden: false for the parent and true for
		// mIsDisabled give true.
		ForEachChild( [ newHidden ]( AKRHologram& child ) { child.SetActorHiddenInGame( newHidden || child.mIsDisabled ); } );

		// Valid actors with an overlap are reported as clear before the cache is dropped, on
		// showing as well as on hiding. OnClearanceOverlapResultChanged must not add or remove
		// cache entries while this loop runs.
		for( const auto& Cached : mCachedClearanceOverlapResults )
		{
			if( IsValid( Cached.Key ) && Cached.Value != EClearanceOverlapResult::COR_None )
			{
				OnClearanceOverlapResultChanged( Cached.Key, EClearanceOverlapResult::COR_None );
			}
		}
		mCachedClearanceOverlapResults.Empty();
	}
	Super::SetActorHiddenInGame( newHidden );
}

void AKRHologram::SetDisabled( bool disabled )
{
	mIsDisabled = disabled;
	// Enabling copies the owner's hidden state, so the hologram does not appear while its owner is
	// hidden. Without an owner, enabling leaves the visibility alone.
	if( disabled || GetOwner() )
	{
		SetActorHiddenInGame( disabled || GetOwner()->IsHidden() );
	}
}

// Passing true shows the primitives and false hides them. It touches this actor's own components,
// not the child holograms or the actor's hidden flag.
void AKRHologram::HideHologram( bool bVisible )
{
	ForEachComponent<UPrimitiveComponent>( false, [ bVisible ]( UPrimitiveComponent* primitive ) { primitive->SetVisibility( bVisible ); } );
}

// --- The build gun ---

AKRBuildGun* AKRHologram::GetOwningBuildGun() const { return Cast<AKRBuildGun>( GetOwner() ); }

UKRBuildGunStateBuild* AKRHologram::GetOwningBuildState() const
{
	const AKRBuildGun* const BuildGun = GetOwningBuildGun();
	return BuildGun ? BuildGun->GetBuildState() : nullptr;
}

bool AKRHologram::IsLocalHologram() const
{
	const AKRBuildGun* const BuildGun = GetOwningBuildGun();
	return BuildGun && BuildGun->IsLocalInstigator();
}

float AKRHologram::GetBuildGunRangeOverride_Implementation() const { return -1.f; }

void AKRHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	if( mDefaultBuildMode )
	{
		out_buildModes.Add( mDefaultBuildMode );
	}
}

bool AKRHologram::IsCurrentBuildMode( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode ) const
{
	const AKRBuildGun* const BuildGun = GetOwningBuildGun();
	return BuildGun && BuildGun->IsCurrentBuildGunMode( buildMode );
}

void AKRHologram::OnSnap()
{
	// With a build gun that is not local, or with none at all, no sound is asked for.
	if( IsLocalHologram() )
	{
		Client_PlaySnapSound();
	}
}

void AKRHologram::Client_PlaySnapSound_Implementation()
{
	if( UAkAudioEvent* const Sound = UKRFactorySettings::Get()->mHologramSnapSound )
	{
		UAkGameplayStatics::PostEvent( Sound, this );
	}
}
