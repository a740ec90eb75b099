/*
 * Places a conveyor belt between two ends, each held by a snapped port or by a child pole of one
 * of three kinds. Poles, snapped ports and the belt's own ports sit in arrays indexed by end, so
 * both ends share the same code. Aiming moves the ground pole of the active end, while
 * DoMultiStepPlacement takes mBuildStep from the start, through optional height adjustments, to
 * the far end, and returns true when the belt is complete. Fixing the start also settles the
 * direction of flow, which is replicated for the arrow. Aiming at a replaceable belt turns the
 * placement into a single step.
 */
#include "Hologram/KRConveyorBeltHologram.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Hologram/KRConveyorDisqualifiers.h"
#include "Hologram/KRConveyorPoleHologram.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Hologram/KRWallAttachmentHologram.h"
#include "KRConveyorEnds.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipeManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorBeltHologram )

namespace
{
	// A child is named after its kind and its end, such as "WallPole1".
	constexpr const TCHAR* GroundPoleKind = TEXT( "Pole" );
	constexpr const TCHAR* WallPoleKind = TEXT( "WallPole" );
	constexpr const TCHAR* CeilingPoleKind = TEXT( "CeilingPole" );

	// GetAllowedChildClass recognises children by comparing against names built here, so spawning
	// and lookup must keep using the same function and the same kinds.
	FName MakeBeltChildName( const TCHAR* kind, int32 end ) { return FName( *FString::Printf( TEXT( "%s%d" ), kind, end ) ); }

	/** The height of a fresh ground pole, and of one whose adjustment has failed. */
	constexpr float FreshBeltPoleHeight = 100.f;
	constexpr float ResetBeltPoleHeight = 90.f;

	// Spawns one pole of a kind for each end. If the recipe is unset or not yet available,
	// out_poles is left as it was, so callers must cope with null entries for a whole kind.
	template<class T> void SpawnBeltPoles( AKRHologram& belt, const TCHAR* kind, TSubclassOf<UKRRecipe> recipe, TObjectPtr<T> ( &out_poles )[ 2 ] )
	{
		const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( belt.GetWorld() );
		if( !Recipes || !recipe || !Recipes->IsRecipeAvailable( recipe ) )
		{
			return;
		}
		for( int32 End = 0; End < 2; ++End )
		{
			AKRHologram* const Child = AKRHologram::SpawnChildHologramFromRecipe(
				&belt, MakeBeltChildName( kind, End ), recipe, belt.GetOwner(), belt.GetActorLocation() );
			if( Child )
			{
				// Poles of several kinds exist for the same end at once, so each starts disabled
				// until the belt picks the one to use.
				Child->SetDisabled( true );
			}
			// The cast gives null if the recipe's hologram is of another class, and the belt then
			// treats that end as having no pole of this kind.
			out_poles[ End ] = Cast<T>( Child );
		}
	}

	UKRFactoryConnectionComponent* FindFirstPortOfPole( const AKRBuildableHologram* pole )
	{
		return IsValid( pole ) ? pole->FindComponentByClass<UKRFactoryConnectionComponent>() : nullptr;
	}

	void ScrollBeltPole( AKRHologram* pole, int32 delta )
	{
		if( IsValid( pole ) )
		{
			pole->Scroll( delta );
		}
	}
}

AKRConveyorBeltHologram::AKRConveyorBeltHologram()
{
	mAllowEdgePlacementInDesignerEvenOnIntersect = true;
	mNeedsValidFloor = false;
	mUseBuildClearanceOverlapSnapp = false;
	mUseSimplifiedHologramMaterial = true;
	mUseConveyorConnectionFrameMesh = false;
	mUseConveyorConnectionArrowMesh = false;
}

void AKRConveyorBeltHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRConveyorBeltHologram, mConnectionArrowComponentDirection );
	DOREPLIFETIME( AKRConveyorBeltHologram, mChildPoleHologram );
	DOREPLIFETIME( AKRConveyorBeltHologram, mChildWallPoleHologram );
	DOREPLIFETIME( AKRConveyorBeltHologram, mChildCeilingPoleHologram );
	DOREPLIFETIME( AKRConveyorBeltHologram, mSnappedConnectionComponents );
	DOREPLIFETIME( AKRConveyorBeltHologram, mUpgradedConveyorBelt );
}

void AKRConveyorBeltHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildable::StaticClass() );
	mEndPoleScrolled = false;
	KRConveyorEnds::CollectOwnPorts( *this, mConnectionComponents );

	const AKRBuildableConveyorBelt* const Defaults = GetDefaultBuildable<AKRBuildableConveyorBelt>();
	check( Defaults );
	// The mesh and its length must be known before OnRep_SplineData below, and the ports collected
	// above before the arrow is shown.
	mMesh = Defaults->GetSplineMesh();
	mBeltMeshLength = Defaults->GetMeshLength();

	// Both handlers are called by hand because the engine does not run them on the server, and on
	// a client the values may have arrived before the mesh and ports were set.
	OnRep_SplineData();
	OnRep_ConnectionArrowComponentDirection();
}

// --- Children ---

void AKRConveyorBeltHologram::SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	SpawnBeltPoles( *this, GroundPoleKind, mDefaultConveyorPoleRecipe, mChildPoleHologram );
	SpawnBeltPoles( *this, WallPoleKind, mDefaultConveyorWallPoleRecipe, mChildWallPoleHologram );
	SpawnBeltPoles( *this, CeilingPoleKind, mDefaultConveyorCeilingPoleRecipe, mChildCeilingPoleHologram );
	// Must follow the spawning, since it looks up the ports on the wall and ceiling poles just
	// created.
	CachePoleSnapConnections();

	for( AKRConveyorPoleHologram* const Pole : mChildPoleHologram )
	{
		if( Pole )
		{
			Pole->SetPoleHeight( FreshBeltPoleHeight );
		}
	}
	for( AKRHologram* const Child : mChildren )
	{
		if( AKRBuildableHologram* const Buildable = Cast<AKRBuildableHologram>( Child ) )
		{
			// The belt names its own port in GetRelevantFactoryConnectionsForGuidelines, so the
			// children do not add guidelines of their own.
			Buildable->SetDisableGuidelines( true );
		}
	}
}

// Maps a child's name to the hologram class it may have. "Pole0" gives the ground pole class,
// "CeilingPole1" the wall attachment class that wall and ceiling poles share, and a name that is
// not one of the belt's poles, such as "Pole2", gives null.
TSubclassOf<AKRHologram> AKRConveyorBeltHologram::GetAllowedChildClass( FName childName ) const
{
	for( const int32 End : { StartEnd, FarEnd } )
	{
		if( childName == MakeBeltChildName( GroundPoleKind, End ) )
		{
			return AKRConveyorPoleHologram::StaticClass();
		}
		if( childName == MakeBeltChildName( WallPoleKind, End ) || childName == MakeBeltChildName( CeilingPoleKind, End ) )
		{
			return AKRWallAttachmentHologram::StaticClass();
		}
	}
	return nullptr;
}

// The cached ports belong to the pole actors, so this has to run again whenever a child may have
// been replaced, as PostConstructMessageDeserialization does. A missing pole leaves null in the
// cache.
void AKRConveyorBeltHologram::CachePoleSnapConnections()
{
	for( const int32 End : { StartEnd, FarEnd } )
	{
		mChildWallPoleSnapConnection[ End ] = FindFirstPortOfPole( mChildWallPoleHologram[ End ] );
		mChildCeilingPoleSnapConnection[ End ] = FindFirstPortOfPole( mChildCeilingPoleHologram[ End ] );
	}
}

// Entries can be null when a kind was not spawned, so users of the result must test each one.
AKRSplineHologram::FEndPoles AKRConveyorBeltHologram::GetPoles( int32 end ) const
{
	FEndPoles Poles;
	Poles[ 0 ] = mChildPoleHologram[ end ];
	Poles[ 1 ] = mChildWallPoleHologram[ end ];
	Poles[ 2 ] = mChildCeilingPoleHologram[ end ];
	return Poles;
}

// Looks for a usable pole in the order wall, ceiling, ground, and gives null if the end has none.
// Only the ground pole is asked for its port directly; the other two answer from the cache.
UKRFactoryConnectionComponent* AKRConveyorBeltHologram::FindPoleSnapConnection( int32 end ) const
{
	if( IsUsable( mChildWallPoleHologram[ end ] ) )
	{
		return mChildWallPoleSnapConnection[ end ];
	}
	if( IsUsable( mChildCeilingPoleHologram[ end ] ) )
	{
		return mChildCeilingPoleSnapConnection[ end ];
	}
	return IsUsable( mChildPoleHologram[ end ] ) ? mChildPoleHologram[ end ]->GetSnapConnection() : nullptr;
}

// --- The aim ---

void AKRConveyorBeltHologram::OnInvalidHitResult()
{
	// Losing the aim also drops the upgrade target, so that a click into empty space cannot still
	// replace the last belt.
	mUpgradedConveyorBelt = nullptr;
	// An end that is snapped to a port has no pole waiting to be placed, so there is nobody to
	// tell unless a pole's height is being adjusted.
	if( IsAdjustingPole() || !mSnappedConnectionComponents[ GetActiveEnd() ] )
	{
		ForEachPoleBeingPlaced( []( AKRHologram& pole ) { pole.OnInvalidHitResult(); } );
	}
}

void AKRConveyorBeltHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	const int32 End = GetActiveEnd();
	AKRConveyorPoleHologram* const Pole = mChildPoleHologram[ End ];
	if( !IsAdjustingPole() )
	{
		// A snap lasts for one aim only and has to be found again each time. During height
		// adjustment the end is already fixed, so its snap and its choice of pole are kept and
		// only the ground pole follows the aim.
		mSnappedConnectionComponents[ End ] = nullptr;
		UseOnlyPole( End, Pole );
	}
	if( IsValid( Pole ) )
	{
		PassSnappingOptionsTo( *Pole );
		Pole->SetHologramLocationAndRotation( hitResult );
	}
}

void AKRConveyorBeltHologram::AdjustForGround( FVector& out_location, FRotator& out_rotation )
{
	AKRConveyorPoleHologram* const Pole = mChildPoleHologram[ GetActiveEnd() ];
	if( IsValid( Pole ) && mBuildStep != ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding )
	{
		Pole->AdjustForGround( out_location, out_rotation );
	}
	else
	{
		Super::AdjustForGround( out_location, out_rotation );
	}
}

TArray<UKRFactoryConnectionComponent*> AKRConveyorBeltHologram::GetRelevantFactoryConnectionsForGuidelines() const
{
	return { mConnectionComponents[ GetEndForGuidelines() ].Get() };
}

// --- Input ---

void AKRConveyorBeltHologram::Scroll( int32 delta )
{
	const int32 End = GetActiveEnd();
	if( mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding )
	{
		// In straight mode scrolling does nothing at the far end, not even marking the pole as
		// scrolled.
		if( IsInStraightMode() )
		{
			return;
		}
		if( !mEndPoleScrolled )
		{
			// The poles have turned with the belt until now, and go on from there.
			if( IsValid( mChildPoleHologram[ End ] ) )
			{
				mChildPoleHologram[ End ]->UpdateRotationValuesFromTransform();
			}
			AlignCeilingPoleToBelt();
			mEndPoleScrolled = true;
		}
	}

	ScrollBeltPole( mChildPoleHologram[ End ], delta );
	if( !IsAdjustingPole() )
	{
		ScrollBeltPole( mChildCeilingPoleHologram[ End ], delta );
		// The wall pole flips once per call whatever the size of delta, so a delta of 3 flips it
		// once, while the other poles receive the full 3.
		mFlipWallPoleDirection = !mFlipWallPoleDirection;
	}
}

void AKRConveyorBeltHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	Super::GetSupportedBuildModes_Implementation( out_buildModes );
	if( mBuildModeStraight )
	{
		out_buildModes.Add( mBuildModeStraight );
	}
}

// --- Build steps ---

bool AKRConveyorBeltHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	SetIsChanged( true );
	// An upgrade needs no start or far end from the player. It copies the old belt's links and is
	// complete at once.
	if( mUpgradedConveyorBelt )
	{
		TakeUpgradedLinks();
		return true;
	}

	switch( mBuildStep )
	{
	case ESplineHologramBuildStep::SHBS_FindStart: FixStart( isInputFromARelease ); return false;
	case ESplineHologramBuildStep::SHBS_AdjustStartingPole:
		// A missing pole counts as adjusted, as otherwise the placement could never leave this
		// step.
		if( !IsValid( mChildPoleHologram[ StartEnd ] ) || mChildPoleHologram[ StartEnd ]->DoMultiStepPlacement( isInputFromARelease ) )
		{
			mBuildStep = ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
		}
		return false;
	case ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding: return FixFarEnd( isInputFromARelease );
	case ESplineHologramBuildStep::SHBS_AdjustPole: return FixFarPole( isInputFromARelease );
	}
	return false;
}

void AKRConveyorBeltHologram::FixStart( bool isInputFromARelease )
{
	// Has to come before ShowFlowDirection, which reads the direction this gives to the far port.
	SetupSnappedConnectionDirections();
	ShowFlowDirection();
	UE_CLOG( mConnectionArrowComponentDirection == EFactoryConnectionDirection::FCD_ANY, LogHologram, Warning,
		TEXT( "Connecting a conveyor to a connection with direction 'ANY' is not supported, invalid configuration of building?" ) );

	AKRConveyorPoleHologram* const Pole = mChildPoleHologram[ StartEnd ];
	// DoMultiStepPlacement stands last because it advances the pole's own steps. It must run only
	// for an unsnapped start with a usable ground pole that has several heights; in other cases
	// the height step is skipped.
	const bool WantsHeight = !mSnappedConnectionComponents[ StartEnd ] && IsUsable( Pole ) && Pole->HasMultipleHeightMeshes()
		&& !Pole->DoMultiStepPlacement( isInputFromARelease );
	mBuildStep = WantsHeight ? ESplineHologramBuildStep::SHBS_AdjustStartingPole : ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
}

// A snapped far end completes the belt on a press or a release, but a pole is placed only by a
// press. Wall and ceiling poles decide for themselves whether they are done, and a ground pole
// with several heights may first ask for the adjustment step.
bool AKRConveyorBeltHologram::FixFarEnd( bool isInputFromARelease )
{
	if( mSnappedConnectionComponents[ FarEnd ] )
	{
		return true;
	}

	AKRBuildableHologram* const Pole = FindUsablePole( FarEnd );
	if( isInputFromARelease || !Pole )
	{
		return false;
	}
	if( Pole != mChildPoleHologram[ FarEnd ] )
	{
		return Pole->DoMultiStepPlacement( false );
	}
	if( mChildPoleHologram[ FarEnd ]->HasMultipleHeightMeshes() && !Pole->DoMultiStepPlacement( false ) )
	{
		mBuildStep = ESplineHologramBuildStep::SHBS_AdjustPole;
		return false;
	}

	// With a ground pole, the gun offers this step whatever the disqualifiers. The server repeats all tests but this one, because it does not route.
	return !mConstructDisqualifiers.Contains( UKRCDConveyorInvalidShape::StaticClass() );
}

// While the belt can be built, the pole decides whether its height is final, and a missing pole
// counts as final. Otherwise a press changes nothing, and a release resets the pole and goes back
// to aiming the far end.
bool AKRConveyorBeltHologram::FixFarPole( bool isInputFromARelease )
{
	AKRConveyorPoleHologram* const Pole = mChildPoleHologram[ FarEnd ];
	if( CanConstruct() )
	{
		return !IsValid( Pole ) || Pole->DoMultiStepPlacement( isInputFromARelease );
	}

	if( isInputFromARelease )
	{
		if( IsValid( Pole ) )
		{
			Pole->ResetBuildSteps();
			Pole->SetPoleHeight( ResetBeltPoleHeight );
		}
		mBuildStep = ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
	}
	return false;
}

void AKRConveyorBeltHologram::ReplaceHologram( AKRHologram* hologram, bool snapTransform )
{
	Super::ReplaceHologram( hologram, snapTransform );

	const AKRConveyorBeltHologram* const Old = Cast<AKRConveyorBeltHologram>( hologram );
	if( !Old )
	{
		return;
	}
	// The step and the scroll state are carried over so that the player goes on where he was, for
	// instance at the far end with the start still fixed.
	mBuildStep = Old->mBuildStep;
	mEndPoleScrolled = Old->mEndPoleScrolled;
	mFlipWallPoleDirection = Old->mFlipWallPoleDirection;

	ReplacePolesOf( *Old );
	for( const int32 End : { StartEnd, FarEnd } )
	{
		mSnappedConnectionComponents[ End ] = Old->mSnappedConnectionComponents[ End ];
		mConnectionComponents[ End ]->SetDirection( Old->mConnectionComponents[ End ]->GetDirection() );
		mConnectionComponents[ End ]->SetWorldTransform( Old->mConnectionComponents[ End ]->GetComponentTransform() );
	}

	// Before the start is fixed the direction of flow is not settled, so there is no arrow to
	// show. The loop above must have copied the far port's direction first.
	if( mBuildStep != ESplineHologramBuildStep::SHBS_FindStart )
	{
		ShowFlowDirection();
	}
}

// --- The direction of flow ---

void AKRConveyorBeltHologram::SetupSnappedConnectionDirections()
{
	KRConveyorEnds::SetDirections( mConnectionComponents, mSnappedConnectionComponents[ StartEnd ], EFactoryConnectionDirection::FCD_INPUT );
}

void AKRConveyorBeltHologram::ShowFlowDirection()
{
	// Setting the property replicates it to clients, while the direct call below updates the arrow
	// on this machine.
	mConnectionArrowComponentDirection = mConnectionComponents[ FarEnd ]->GetDirection();
	OnRep_ConnectionArrowComponentDirection();
}

void AKRConveyorBeltHologram::OnRep_ConnectionArrowComponentDirection()
{
	KRConveyorEnds::ShowArrow( mConnectionArrowComponent, mConnectionComponents[ FarEnd ], mConnectionArrowComponentDirection, FVector::ZeroVector );
}

EFactoryConnectionDirection AKRConveyorBeltHologram::GetActiveConnectionDirection() const
{
	const UKRFactoryConnectionComponent* const Start = mSnappedConnectionComponents[ StartEnd ];
	// A port under the aim in the first step is only a candidate, so the direction stays FCD_ANY
	// until the start has been fixed.
	return Start && mBuildStep != ESplineHologramBuildStep::SHBS_FindStart ? Start->GetDirection() : EFactoryConnectionDirection::FCD_ANY;
}

TArray<AKRBuildable*> AKRConveyorBeltHologram::GetAnyConnectedBuildables() const
{
	TArray<AKRBuildable*> Buildables;
	for( const UKRFactoryConnectionComponent* const Port : mSnappedConnectionComponents )
	{
		AKRBuildable* const Buildable = Port ? Cast<AKRBuildable>( Port->GetOwner() ) : nullptr;
		// As with the direction, snaps found while still looking for the start do not count as
		// connections.
		if( Buildable && mBuildStep != ESplineHologramBuildStep::SHBS_FindStart )
		{
			Buildables.Add( Buildable );
		}
	}
	return Buildables;
}
