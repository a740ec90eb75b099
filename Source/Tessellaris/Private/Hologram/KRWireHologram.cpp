/*
 * Lays a wire in two steps between circuit connections. mCurrentConnection says which end the aim
 * is choosing: the first press fixes the start and may spawn a pole and a wall pole hologram as
 * children, and the second press finishes. While the second end finds no connection, one of these
 * children can be enabled and supply the end itself. An existing wire can be replaced in a single
 * press by taking over its ends. After a construct message is read, the child poles and the active
 * one are worked out again from the names and the connections.
 */
#include "Hologram/KRWireHologram.h"

#include "Buildables/KRBuildablePowerPole.h"
#include "Equipment/KRBuildGun.h"
#include "Hologram/KRPowerPoleHologram.h"
#include "Hologram/KRPowerPoleWallHologram.h"
#include "KRWireEnds.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRCircuit.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWireHologram )

namespace
{
	// The construct message code finds the child poles by these names and accepts no others, so
	// the spawn calls have to use the same ones.
	constexpr const TCHAR* AutomaticPoleName = TEXT( "Pole" );
	constexpr const TCHAR* AutomaticWallPoleName = TEXT( "WallPole" );

	// An aim straight up or down has no level direction, and then gives a zero rotation.
	FRotator GetLevelAimRotation( const FHitResult& hit ) { return ( hit.Location - hit.TraceStart ).GetSafeNormal2D().Rotation(); }

	FVector GetWireEndAbovePole( const AActor& pole, const USceneComponent& connection )
	{
		// Sideways offsets of the connection are left out: one at (30, 0, 700) on a pole at height
		// 100 gives a point right above the pole's origin at 800.
		return pole.GetActorLocation() + FVector::UpVector * connection.GetRelativeLocation().Z;
	}

	/** Returns the snap connection of either kind of pole hologram; null for anything else. */
	UKRCircuitConnectionComponent* GetSnapConnectionOfPole( const AKRHologram* pole )
	{
		if( const AKRPowerPoleWallHologram* const WallPole = Cast<AKRPowerPoleWallHologram>( pole ) )
		{
			return WallPole->GetSnapConnection();
		}
		const AKRPowerPoleHologram* const Pole = Cast<AKRPowerPoleHologram>( pole );
		return Pole ? Pole->GetSnapConnection() : nullptr;
	}
}

AKRWireHologram::AKRWireHologram()
{
	mNeedsValidFloor = false;
	mUseBuildClearanceOverlapSnapp = false;
}

void AKRWireHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRWireHologram, mStartLocation );
	DOREPLIFETIME( AKRWireHologram, mPowerPole );
	DOREPLIFETIME( AKRWireHologram, mPowerPoleWall );
	DOREPLIFETIME( AKRWireHologram, mCurrentConnection );
	DOREPLIFETIME( AKRWireHologram, mConnections );
}

void AKRWireHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildable::StaticClass() );

	if( const AKRBuildableWire* const Defaults = GetDefaultBuildable<AKRBuildableWire>() )
	{
		mCircuitType = Defaults->mCircuitType;
		mMaxLength = Defaults->mMaxLength;
		mMaxPowerTowerLength = Defaults->mMaxPowerTowerLength;
		mLengthPerCost = Defaults->mLengthPerCost;
	}
	if( const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() ) )
	{
		mIsPowerPoleWallRecipeAvailable = mDefaultPowerPoleWallRecipe && Recipes->IsRecipeAvailable( mDefaultPowerPoleWallRecipe );
		mIsPowerPoleRecipeAvailable = mDefaultPowerPoleRecipe && Recipes->IsRecipeAvailable( mDefaultPowerPoleRecipe );
	}
}

void AKRWireHologram::Destroyed()
{
	Super::Destroyed();
	StopLookAtBuilding();
}

// --- The ends ---

UKRCircuitConnectionComponent* AKRWireHologram::GetConnection( int32 index ) const { return index == 0 || index == 1 ? mConnections[ index ].Get() : nullptr; }

void AKRWireHologram::SetConnection( int32 index, UKRCircuitConnectionComponent* connection )
{
	if( index == 0 || index == 1 )
	{
		mConnections[ index ] = connection;
	}
}

float AKRWireHologram::GetLength() const
{
	const bool HasBothEnds = mConnections[ 0 ] && mConnections[ 1 ];
	return HasBothEnds ? static_cast<float>( FVector::Dist( mConnections[ 0 ]->GetComponentLocation(), mConnections[ 1 ]->GetComponentLocation() ) ) : 0.f;
}

// One tower connection is enough, so the longer reach applies as soon as a tower socket has been
// chosen as the start.
bool AKRWireHologram::IsPowerTowerWire() const { return KRWireEnds::IsTower( mConnections[ 0 ] ) || KRWireEnds::IsTower( mConnections[ 1 ] ); }

float AKRWireHologram::GetBuildGunRangeOverride_Implementation() const
{
	const AKRBuildGun* const BuildGun = GetOwningBuildGun();
	const bool NeedsMoreReach = IsPowerTowerWire() && BuildGun && BuildGun->GetDefaultBuildGunRange() < mMaxPowerTowerLength;
	return NeedsMoreReach ? mMaxPowerTowerLength : Super::GetBuildGunRangeOverride_Implementation();
}

// --- Placement ---

UKRCircuitConnectionComponent* AKRWireHologram::FindOverlappingCircuitConnectionComponent( const FVector& location, const AActor* actor,
	const UKRCircuitConnectionComponent* ignoredConnection, TSubclassOf<UKRCircuit> circuitType, EPowerConnectionType connectionType )
{
	if( !actor )
	{
		return nullptr;
	}

	UKRCircuitConnectionComponent* Best = nullptr;
	float BestScore = MAX_flt;
	for( UKRCircuitConnectionComponent* const Connection : TInlineComponentArray<UKRCircuitConnectionComponent*>( actor ) )
	{
		const bool IsOfOtherType = !KRWireEnds::TakeSameKindOfWire( KRWireEnds::GetType( Connection ), connectionType );
		if( IsOfOtherType || Connection->IsHidden() || Connection == ignoredConnection || Connection->GetCircuitType() != circuitType )
		{
			continue;
		}

		// Multiplying by the absolute value squares the bias but keeps its sign, so it can be
		// added to a squared distance. A bias of -200 at distance 300 scores 50000 and beats an
		// unbiased connection at 250, which scores 62500.
		const float Bias = Connection->GetConnectionDistanceBias();
		const float Score = Bias * FMath::Abs( Bias ) + static_cast<float>( FVector::DistSquared( Connection->GetComponentLocation(), location ) );
		if( Score < BestScore )
		{
			Best = Connection;
			BestScore = Score;
		}
	}
	return Best;
}

void AKRWireHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	// This comes first because it fills or empties the current end, which the test below relies
	// on.
	FVector Location = AimAtConnection( hitResult );
	if( mCurrentConnection > 0 && !mConnections[ 1 ] && IsValid( mPowerPole ) && mIsPowerPoleRecipeAvailable )
	{
		Location = PlaceAutomaticPole( hitResult );
	}
	else
	{
		SetActiveAutomaticPoleHologram( nullptr );
	}
	SetActorLocationAndRotation( Location, GetLevelAimRotation( hitResult ) );
}

FVector AKRWireHologram::AimAtConnection( const FHitResult& hitResult )
{
	// Null while the first end is chosen, so there is no connection to leave out and GetType gives
	// PCT_Any, which accepts wires of all kinds.
	const UKRCircuitConnectionComponent* const Start = mCurrentConnection > 0 ? mConnections[ 0 ].Get() : nullptr;
	UKRCircuitConnectionComponent* const Aimed = FindOverlappingCircuitConnectionComponent(
		hitResult.Location, hitResult.GetActor(), Start, mCircuitType, KRWireEnds::GetType( Start ) );
	if( !Aimed )
	{
		ClearCurrentConnection();
		return hitResult.Location;
	}

	const bool IsFull = Aimed->GetNumFreeConnections() <= 0;
	// Feedback is given when the aim moves to another connection, and not again while it rests on
	// the same one.
	if( Aimed != mConnections[ mCurrentConnection ] )
	{
		StopLookAtBuilding();
		mConnections[ mCurrentConnection ] = Aimed;
		if( IsFull || ( Start && IsStartLinkedTo( *Aimed ) ) )
		{
			StartLookAtTooManyConnectionsBuilding( *Aimed );
		}
		else
		{
			OnSnap();
			StartLookAtBuilding( *Aimed );
		}
	}
	// A full connection is still stored, but the hologram stays at the aimed point instead of
	// jumping to it.
	return IsFull ? FVector( hitResult.Location ) : Aimed->GetComponentLocation();
}

bool AKRWireHologram::IsStartLinkedTo( UKRCircuitConnectionComponent& connection ) const
{
	// Needs a start, which the caller tests first. Hidden connections count too, so they are asked
	// for separately.
	TArray<UKRCircuitConnectionComponent*> Linked;
	mConnections[ 0 ]->GetConnections( Linked );
	return Linked.Contains( &connection ) || mConnections[ 0 ]->HasHiddenConnection( &connection );
}

void AKRWireHologram::ClearCurrentConnection()
{
	StopLookAtBuilding();
	mConnections[ mCurrentConnection ] = nullptr;
	if( mCurrentConnection == 0 )
	{
		mStartLocation = FVector::ZeroVector;
	}
}

bool AKRWireHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// After a false, SetHologramLocationAndRotation chooses the active pole. Disabling it here would switch an automatic tower off and on in every frame.
	const bool IsEndFree = mCurrentConnection > 0 && ( !mConnections[ 1 ] || mConnections[ 1 ] == mActiveSnapConnection );
	// The end also counts as free while it holds the active pole's own connection from the last
	// update; otherwise a snapped wall pole would block its next snap.
	if( !IsEndFree || !IsValid( mPowerPoleWall ) || !mIsPowerPoleWallRecipeAvailable || !mPowerPoleWall->TrySnapToActor( hitResult ) )
	{
		return false;
	}

	SetActiveAutomaticPoleHologram( mPowerPoleWall );
	mConnections[ 1 ] = mActiveSnapConnection;
	const FVector Location = mConnections[ 1 ] ? GetWireEndAbovePole( *mPowerPoleWall, *mConnections[ 1 ] ) : mPowerPoleWall->GetActorLocation();
	SetActorLocationAndRotation( Location, GetLevelAimRotation( hitResult ) );
	return true;
}

void AKRWireHologram::OnInvalidHitResult()
{
	Super::OnInvalidHitResult();
	if( mUpgradeTarget )
	{
		TakeEndsOf( nullptr );
		SetUpgradeTarget( nullptr );
	}
	if( mConnections[ mCurrentConnection ] )
	{
		ClearCurrentConnection();
	}
}

bool AKRWireHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	// The return value tells whether the wire is finished: false after the first press, true after
	// the second, and for a replacement true if the old wire has both ends. A release does not
	// count as a step.
	if( isInputFromARelease )
	{
		return false;
	}
	SetIsChanged( true );

	if( mUpgradeTarget )
	{
		TakeEndsOf( mUpgradeTarget );
		return mConnections[ 0 ] && mConnections[ 1 ];
	}
	if( mCurrentConnection > 0 )
	{
		return true;
	}

	if( const UKRCircuitConnectionComponent* const Start = mConnections[ 0 ] )
	{
		mStartLocation = Start->GetComponentLocation();

		TArray<FWireInstance> Segments;
		const TArray<FVector>& Points = Start->GetWireConnectionLocations();
		// A connection without wire points of its own gets one at its origin, so at least one
		// segment is shown.
		for( const FVector& Point : Points.IsEmpty() ? TArray<FVector>{ FVector::ZeroVector } : Points )
		{
			const FVector From = Start->GetComponentTransform().TransformPositionNoScale( Point );
			Segments.Add( AKRBuildableWire::CreateWireInstance( From, FVector::ZeroVector, GetActorTransform() ) );
		}
		ShowSegments( Segments );
		SpawnAutomaticPoles();
	}
	mCurrentConnection = 1;
	return false;
}

void AKRWireHologram::ScrollRotate( int32 delta, int32 step )
{
	Super::ScrollRotate( delta, step );
	// Disabled poles are turned as well, so the one that becomes active later has already followed
	// the scrolling.
	if( IsValid( mPowerPole ) )
	{
		mPowerPole->ScrollRotate( delta, step );
	}
	if( IsValid( mPowerPoleWall ) )
	{
		mPowerPoleWall->ScrollRotate( delta, step );
	}
}

bool AKRWireHologram::ShouldActorBeConsideredForGuidelines( AActor* actor ) const
{
	// The active pole decides for the wire, and without an enabled one no actor is considered.
	return IsValid( mActivePoleHologram ) && !mActivePoleHologram->IsDisabled() && mActivePoleHologram->ShouldActorBeConsideredForGuidelines( actor );
}

// --- Upgrades ---

AKRBuildableWire* AKRWireHologram::AsUpgradeTarget( AActor* actor ) const { return CanReplace( actor ) ? Cast<AKRBuildableWire>( actor ) : nullptr; }

bool AKRWireHologram::TryUpgrade( const FHitResult& hitResult )
{
	AKRBuildableWire* const Target = mCurrentConnection == 0 ? AsUpgradeTarget( hitResult.GetActor() ) : nullptr;
	// Leaving a wire passes null on, which empties both ends. With no wire before or after,
	// nothing happens here, so a start that the aim has chosen is kept.
	if( Target != mUpgradeTarget )
	{
		StopLookAtBuilding();
		TakeEndsOf( Target );
		SetUpgradeTarget( Target );
	}
	return mUpgradeTarget != nullptr;
}

void AKRWireHologram::TakeEndsOf( const AKRBuildableWire* wire )
{
	mConnections[ 0 ] = wire ? wire->GetConnection( 0 ) : nullptr;
	mConnections[ 1 ] = wire ? wire->GetConnection( 1 ) : nullptr;
	if( wire )
	{
		SetActorTransform( wire->GetActorTransform() );
	}
}

// --- Automatic poles ---

void AKRWireHologram::SpawnAutomaticPoles()
{
	const AKRBuildablePowerPole* const StartPole = Cast<AKRBuildablePowerPole>( mConnections[ 0 ]->GetOwner() );
	if( StartPole )
	{
		const EPowerPoleType Type = StartPole->GetPowerPoleType();
		// A power connection on a tower that is not of the tower kind does not call for a second
		// tower, so the start's recipe is passed over and the default pole is used.
		const bool IsLowerSocketOfTower = Type == EPowerPoleType::PPT_TOWER && mConnections[ 0 ]->IsA<UKRPowerConnectionComponent>()
			&& !KRWireEnds::IsTower( mConnections[ 0 ] );
		if( Type == EPowerPoleType::PPT_WALL || Type == EPowerPoleType::PPT_WALL_DOUBLE )
		{
			SpawnWallPole( StartPole->GetBuiltWithRecipe() );
		}
		else if( !IsLowerSocketOfTower )
		{
			SpawnPole( StartPole->GetBuiltWithRecipe(), StartPole );
		}
	}
	// These calls fill the places that are still empty. If a pole like the start's has been
	// spawned, the call for its kind does nothing.
	SpawnPole( mDefaultPowerPoleRecipe, StartPole );
	SpawnWallPole( mDefaultPowerPoleWallRecipe );
}

void AKRWireHologram::SpawnPole( TSubclassOf<UKRRecipe> recipe, const AActor* startPole )
{
	if( IsValid( mPowerPole ) || !KRWireEnds::IsRecipePlacedWith<AKRPowerPoleHologram>( recipe ) )
	{
		return;
	}
	mPowerPole = CastChecked<AKRPowerPoleHologram>( SpawnChildHologramFromRecipe( this, AutomaticPoleName, recipe, GetOwner(), GetActorLocation() ) );
	// The pole stays disabled until SetActiveAutomaticPoleHologram chooses it.
	mPowerPole->SetDisabled( true );
	if( startPole )
	{
		mPowerPole->SetActorRotation( startPole->GetActorRotation() );
		// The scroll values are read back from the copied rotation, so further scrolling goes on
		// from the start pole's angle.
		mPowerPole->UpdateRotationValuesFromTransform();
	}
	else
	{
		mPowerPole->SetScrollRotateValue( mScrollRotation );
	}
}

void AKRWireHologram::SpawnWallPole( TSubclassOf<UKRRecipe> recipe )
{
	if( IsValid( mPowerPoleWall ) || !KRWireEnds::IsRecipePlacedWith<AKRPowerPoleWallHologram>( recipe ) )
	{
		return;
	}
	mPowerPoleWall = CastChecked<AKRPowerPoleWallHologram>(
		SpawnChildHologramFromRecipe( this, AutomaticWallPoleName, recipe, GetOwner(), GetActorLocation() ) );
	mPowerPoleWall->SetDisabled( true );
	mPowerPoleWall->SetScrollRotateValue( mScrollRotation );
}

FVector AKRWireHologram::PlaceAutomaticPole( const FHitResult& hitResult )
{
	SetActiveAutomaticPoleHologram( mPowerPole );
	// A connection of the start's own kind is preferred to the general snap connection, so that a
	// wire from a tower socket ends on a tower socket if the pole has one.
	UKRCircuitConnectionComponent* const Matching = FindConnectionMatchingStart( *mPowerPole );
	mConnections[ 1 ] = Matching ? Matching : mPowerPole->GetSnapConnection();

	mPowerPole->SetSnapToGuideLines( mSnapToGuideLines );
	mPowerPole->SetUseAutomaticClearanceSnapping( mUseAutomaticClearanceSnapping );
	mPowerPole->SetHologramLocationAndRotation( hitResult );
	return GetWireEndAbovePole( *mPowerPole, *mConnections[ 1 ] );
}

void AKRWireHologram::SetActiveAutomaticPoleHologram( AKRBuildableHologram* pole )
{
	// Placement asks for the same pole again on repeated updates, and returning early avoids
	// switching it off and on.
	if( pole == mActivePoleHologram )
	{
		return;
	}

	const bool HadPole = mActivePoleHologram != nullptr;
	if( HadPole )
	{
		mActivePoleHologram->SetDisabled( true );
	}
	if( pole )
	{
		pole->SetDisabled( false );
	}
	mActivePoleHologram = pole;
	mActiveSnapConnection = GetSnapConnectionOfPole( pole );
	// The event marks a change between having a pole and having none, with true for none. Going
	// from one pole to the other does not raise it.
	if( !pole || !HadPole )
	{
		OnAutomaticPoleDisableToggle( !pole );
	}
}

UKRPowerConnectionComponent* AKRWireHologram::FindConnectionMatchingStart( const AActor& pole ) const
{
	if( const UKRPowerConnectionComponent* const Start = Cast<UKRPowerConnectionComponent>( mConnections[ 0 ] ) )
	{
		for( UKRPowerConnectionComponent* const Connection : TInlineComponentArray<UKRPowerConnectionComponent*>( &pole ) )
		{
			// The kinds must be equal here; PCT_Any does not match the others as it does in
			// TakeSameKindOfWire.
			if( Connection->GetPowerConnectionType() == Start->GetPowerConnectionType() )
			{
				return Connection;
			}
		}
	}
	return nullptr;
}

// --- The construct message ---

TSubclassOf<AKRHologram> AKRWireHologram::GetAllowedChildClass( FName childName ) const
{
	// The wires of a split end on the pole that is their parent.
	if( GetParentHologram() )
	{
		return nullptr;
	}
	if( childName == AutomaticPoleName )
	{
		return AKRPowerPoleHologram::StaticClass();
	}
	return childName == AutomaticWallPoleName ? AKRPowerPoleWallHologram::StaticClass() : nullptr;
}

bool AKRWireHologram::AreConstructMessageValuesValid() const
{
	// The value indexes the two connections directly, so a number other than 0 or 1 has to be
	// refused.
	return Super::AreConstructMessageValuesValid() && ( mCurrentConnection == 0 || mCurrentConnection == 1 );
}

void AKRWireHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// Values out of range are pulled back, so -1 becomes 0 and 5 becomes 1.
	mCurrentConnection = FMath::Clamp( mCurrentConnection, 0, 1 );

	// Reading may have spawned a pole, also if it failed later.
	mPowerPole = Cast<AKRPowerPoleHologram>( FindChildHologramByName( AutomaticPoleName ) );
	// A child that is missing or of another class gives null, and the pole then counts as not
	// spawned.
	mPowerPoleWall = Cast<AKRPowerPoleWallHologram>( FindChildHologramByName( AutomaticWallPoleName ) );
}

void AKRWireHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();

	// The message has enabled the pole that it uses.
	AKRBuildableHologram* const EndOwner = mConnections[ 1 ] ? Cast<AKRBuildableHologram>( mConnections[ 1 ]->GetOwner() ) : nullptr;
	// An end on a standing building, on another hologram's child or on a disabled pole leaves no
	// active pole.
	mActivePoleHologram = EndOwner && EndOwner->GetParentHologram() == this && !EndOwner->IsDisabled() ? EndOwner : nullptr;
	mActiveSnapConnection = GetSnapConnectionOfPole( mActivePoleHologram );

	if( IsValid( mConnections[ 0 ] ) && IsValid( mConnections[ 1 ] ) )
	{
		SetActorLocation( mConnections[ 1 ]->GetComponentLocation() );
		ShowSegmentsBetweenEnds();
		UpdateWireMeshes();
	}
}
