/*
 * Places a power pole on a wall, either as a fresh pole, in the middle of an existing wire that it
 * splits, or in place of a pole that it upgrades. The decisions are mostly handed to
 * FWallPoleLogic, a shared template bound to this class, which takes the hologram as its first
 * argument. The overrides here settle how that logic combines with the parent class: before it,
 * after it or instead of it. The upgrade target, the snapped wire and the two wire holograms are
 * the state that links aiming, checking and construction.
 */
#include "Hologram/KRPowerPoleWallHologram.h"

#include "KRPowerPoleLogic.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerPoleWallHologram )

using FWallPoleLogic = TPowerPoleLogic<AKRPowerPoleWallHologram>;

void AKRPowerPoleWallHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPowerPoleWallHologram, mUpgradeTarget );
	DOREPLIFETIME( AKRPowerPoleWallHologram, mWireHologramIn );
	DOREPLIFETIME( AKRPowerPoleWallHologram, mWireHologramOut );
	DOREPLIFETIME( AKRPowerPoleWallHologram, mSnapWire );
}

void AKRPowerPoleWallHologram::BeginPlay()
{
	Super::BeginPlay();
	FWallPoleLogic::ChooseSnapConnections( *this );
	AddValidHitClass( AKRBuildableWire::StaticClass() );
	mBeamSnappingMode = EBeamSnappingMode::BSM_AllSides;
}

void AKRPowerPoleWallHologram::Destroyed()
{
	Super::Destroyed();
	FWallPoleLogic::ResetByproductHolograms( *this );
}

// The parent has to create the component first, because FindConnectionMesh looks at the finished
// result.
USceneComponent* AKRPowerPoleWallHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	USceneComponent* const Component = Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
	FWallPoleLogic::FindConnectionMesh( *this, Component );
	return Component;
}

// --- Placement ---

float AKRPowerPoleWallHologram::GetBuildGunRangeOverride_Implementation() const
{
	// A split range that is set replaces the parent's range; otherwise the parent's value stands.
	return FWallPoleLogic::GetSplitRange( *this ).Get( Super::GetBuildGunRangeOverride_Implementation() );
}

bool AKRPowerPoleWallHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	return FWallPoleLogic::AsUpgradeTarget( *this, hitResult.GetActor() ) || Super::IsValidHitResult( hitResult );
}

bool AKRPowerPoleWallHologram::TryUpgrade( const FHitResult& hitResult ) { return FWallPoleLogic::TryUpgrade( *this, hitResult ); }

AActor* AKRPowerPoleWallHologram::GetUpgradedActor() const { return mUpgradeTarget; }

// Location is read and written, while the rotation is only written. Both ends of the wire must
// exist, since the line runs between their locations. On the early return neither output is
// touched.
bool AKRPowerPoleWallHologram::AlignWithWire( const AKRBuildableWire* wire, FVector& location, FRotator& out_rotation ) const
{
	if( !IsValid( wire ) || !wire->GetConnection( 0 ) || !wire->GetConnection( 1 ) )
	{
		return false;
	}
	return FWallPoleLogic::AlignWithLine(
		*this, *wire, wire->GetConnection( 0 )->GetComponentLocation(), wire->GetConnection( 1 )->GetComponentLocation(), location, out_rotation );
}

// A wire is tried before the parent's snapping, and the wire holograms are stretched only once the
// pole sits on it.
bool AKRPowerPoleWallHologram::TrySnapToActor( const FHitResult& hitResult )
{
	if( FWallPoleLogic::TrySnapToWire( *this, hitResult ) )
	{
		FWallPoleLogic::StretchWiresToPole( *this );
		return true;
	}
	return Super::TrySnapToActor( hitResult );
}

void AKRPowerPoleWallHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	Super::PostHologramPlacement( hitResult );
	if( FWallPoleLogic::IsSplitting( *this ) && IsValid( mSnapWire ) )
	{
		FWallPoleLogic::MoveWiresToPole( *this );
	}
	FWallPoleLogic::TurnConnectionMeshToViewer( *this, hitResult );

	// This runs after MoveWiresToPole, so for a pole snapped to a building the location of the
	// snap connection wins.
	if( mSnappedBuilding && mSnapConnection )
	{
		FWallPoleLogic::ForEachWire( *this, [ this ]( AKRWireHologram& wire, int32 ) { wire.SetActorLocation( mSnapConnection->GetComponentLocation() ); } );
	}
}

void AKRPowerPoleWallHologram::OnInvalidHitResult()
{
	Super::OnInvalidHitResult();
	// While a wire is being split, the wire holograms outlive an aim at nothing; in other cases
	// they are reset.
	if( !FWallPoleLogic::IsSplitting( *this ) )
	{
		FWallPoleLogic::ResetByproductHolograms( *this );
	}
}

bool AKRPowerPoleWallHologram::DoMultiStepPlacement( bool isInputFromARelease ) { return FWallPoleLogic::DoMultiStepPlacement( *this, isInputFromARelease ); }

void AKRPowerPoleWallHologram::CheckValidPlacement()
{
	if( mUpgradeTarget )
	{
		// The pole that is replaced hangs on its wall already, and the aim at it snaps to nothing.
		AKRBuildableHologram::CheckValidPlacement();
	}
	else if( !FWallPoleLogic::IsLinedUp( *this ) )
	{
		Super::CheckValidPlacement();
	}
	// The split is checked in addition to whichever branch ran above. A pole that is lined up
	// skips the parent's checks but still gets this one.
	if( FWallPoleLogic::IsSplitting( *this ) )
	{
		FWallPoleLogic::CheckSplit( *this );
	}
}

// --- The construct message and construction ---

TSubclassOf<AKRHologram> AKRPowerPoleWallHologram::GetAllowedChildClass( FName childName ) const
{
	return FWallPoleLogic::GetAllowedChildClass( *this, childName );
}

void AKRPowerPoleWallHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// Reading may have spawned a wire, also if it failed later.
	FWallPoleLogic::FindWiresByName( *this );
}

void AKRPowerPoleWallHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	FWallPoleLogic::TakeSplitFromMessage( *this );
}

// SetUpgradeTarget runs first even for null, so the field follows the message. A null target is
// then accepted as "no upgrade", while a target that the logic refuses makes the result false.
bool AKRPowerPoleWallHologram::TakeUpgradeTargetFromMessage( AActor* target ) { return FWallPoleLogic::SetUpgradeTarget( *this, target ) || !target; }

AActor* AKRPowerPoleWallHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	return FWallPoleLogic::Construct( *this, out_children, constructionID );
}
