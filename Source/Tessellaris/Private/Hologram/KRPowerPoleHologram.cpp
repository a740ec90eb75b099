/*
 * Places a power pole on a floor, in place of another pole, or into a wire that it splits in two.
 * Most of the work is done by TPowerPoleLogic, which keeps its state in mUpgradeTarget, mSnapWire
 * and mWireSplitStep. Aiming at a wire lines the pole up with it, the first placement step
 * stretches two child wires to the pole and lets it slide, and the next step makes the split
 * ready. Construct then builds the pole and the new wires before it dismantles the old wire.
 */
#include "Hologram/KRPowerPoleHologram.h"

#include "Engine/World.h"
#include "KRPowerPoleLogic.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerPoleHologram )

using FPoleLogic = TPowerPoleLogic<AKRPowerPoleHologram>;

/** How far above and below itself a pole that slides along a wire looks for a floor. */
static constexpr double SlidingPoleFloorReach = 1000.0;

void AKRPowerPoleHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPowerPoleHologram, mWireHologramIn );
	DOREPLIFETIME( AKRPowerPoleHologram, mWireHologramOut );
	DOREPLIFETIME( AKRPowerPoleHologram, mSnapWire );
}

void AKRPowerPoleHologram::BeginPlay()
{
	Super::BeginPlay();
	// A pole whose only connection is one for towers uses it for both kinds of wire, so
	// mSnapConnection stays null only if there is no circuit connection at all.
	FPoleLogic::ChooseSnapConnections( *this );
	check( mSnapConnection );
	AddValidHitClass( AKRBuildableWire::StaticClass() );
}

void AKRPowerPoleHologram::Destroyed()
{
	Super::Destroyed();
	// A split may have switched off the collision of the old wire, which could not be aimed at
	// again if the pole went away without this.
	FPoleLogic::ResetByproductHolograms( *this );
}

USceneComponent* AKRPowerPoleHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	USceneComponent* const Component = Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
	// The marker is sought among the attached children, so the parent class must have set up the
	// component first.
	FPoleLogic::FindConnectionMesh( *this, Component );
	return Component;
}

// --- Placement ---

float AKRPowerPoleHologram::GetBuildGunRangeOverride_Implementation() const
{
	// With a default range of 10000 and a mMaxPowerTowerLength of 30000, a pole that slides along
	// a tower wire gets 30000.
	return FPoleLogic::GetSplitRange( *this ).Get( Super::GetBuildGunRangeOverride_Implementation() );
}

bool AKRPowerPoleHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	return ( Cast<AKRBuildablePowerPole>( hitResult.GetActor() ) && CanReplace( hitResult.GetActor() ) ) || Super::IsValidHitResult( hitResult );
}

bool AKRPowerPoleHologram::TryUpgrade( const FHitResult& hitResult ) { return FPoleLogic::TryUpgrade( *this, hitResult ); }

AActor* AKRPowerPoleHologram::GetUpgradedActor() const { return mUpgradeTarget; }

// Moves the location to the nearest point of the line through both ends, then down by the
// connection's offset. For ends at (0, 0, 800) and (1000, 0, 800), a location of (400, 50, 790)
// and an offset of (0, 0, 700), the result is (400, 0, 100).
bool AKRPowerPoleHologram::AlignWithWire( const AKRBuildableWire* wire, FVector& location, FRotator& out_rotation ) const
{
	return IsValid( wire )
		&& FPoleLogic::AlignWithLine( *this, *wire, wire->GetConnectionLocation( 0 ), wire->GetConnectionLocation( 1 ), location, out_rotation );
}

bool AKRPowerPoleHologram::TrySnapToActor( const FHitResult& hitResult )
{
	return FPoleLogic::TrySnapToWire( *this, hitResult ) || Super::TrySnapToActor( hitResult );
}

void AKRPowerPoleHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	Super::SetHologramLocationAndRotation( hitResult );
	// The slide replaces the place that the parent class has just set, so it comes second, and it
	// yields to a guideline that was found.
	if( mSnapWire && mWireSplitStep == EWireSplitStep::Started && !mGuidelineSnapResult.mIsValid && mSnapToGuideLines )
	{
		SlideAlongWire( hitResult );
	}
	FPoleLogic::TurnConnectionMeshToViewer( *this, hitResult );
}

void AKRPowerPoleHologram::SlideAlongWire( const FHitResult& hitResult )
{
	// Aiming at another power pole puts this one level with it along the wire.
	const AActor* const AimedPole = Cast<AKRBuildablePowerPole>( hitResult.GetActor() );
	FVector Location = AimedPole ? AimedPole->GetActorLocation() : GetActorLocation();
	FRotator Rotation = FRotator::ZeroRotator;
	if( !AlignWithWire( mSnapWire, Location, Rotation ) )
	{
		return;
	}

	FCollisionQueryParams Params;
	// The trace starts above the pole and runs down through it, so it would otherwise hit the pole
	// itself.
	Params.AddIgnoredActor( this );
	Params.AddIgnoredActor( mSnapWire );
	const FVector Reach = FVector::UpVector * SlidingPoleFloorReach;
	FHitResult Below;
	GetWorld()->LineTraceSingleByChannel( Below, Location + Reach, Location - Reach, KRCollisionChannel::BuildGun, Params );
	// If the trace hits no building, the pole keeps its height on the wire until AdjustForGround.
	if( AKRBuildable* const Floor = Cast<AKRBuildable>( FHologramHelpers::GetHitActor( Below ) ) )
	{
		SnapToFloor( Floor, Location, Rotation );
	}

	AdjustForGround( Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
	OnHologramTransformUpdated();
}

void AKRPowerPoleHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	Super::PostHologramPlacement( hitResult );
	if( FPoleLogic::IsSplitting( *this ) && IsValid( mSnapWire ) )
	{
		FPoleLogic::MoveWiresToPole( *this );
	}
}

void AKRPowerPoleHologram::OnInvalidHitResult()
{
	Super::OnInvalidHitResult();
	// Once the split has begun, an aim that strays must not let go of the wire.
	if( !FPoleLogic::IsSplitting( *this ) )
	{
		FPoleLogic::ResetByproductHolograms( *this );
	}
}

bool AKRPowerPoleHologram::DoMultiStepPlacement( bool isInputFromARelease ) { return FPoleLogic::DoMultiStepPlacement( *this, isInputFromARelease ); }

void AKRPowerPoleHologram::CheckValidPlacement()
{
	// A pole that is only lined up still has its final place to find, so the usual checks wait
	// until the split has started.
	if( !FPoleLogic::IsLinedUp( *this ) )
	{
		Super::CheckValidPlacement();
	}
	if( FPoleLogic::IsSplitting( *this ) )
	{
		FPoleLogic::CheckSplit( *this );
	}
}

// --- The construct message and construction ---

TSubclassOf<AKRHologram> AKRPowerPoleHologram::GetAllowedChildClass( FName childName ) const { return FPoleLogic::GetAllowedChildClass( *this, childName ); }

void AKRPowerPoleHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// Reading may have spawned a wire, also if it failed later.
	FPoleLogic::FindWiresByName( *this );
}

void AKRPowerPoleHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	// One enabled wire is enough for the ready step, but CheckSplit asks for two, so half a split
	// is disqualified and not taken for a plain pole.
	FPoleLogic::TakeSplitFromMessage( *this );
}

// No target is a valid message and clears the old one; a target that cannot be replaced returns
// false.
bool AKRPowerPoleHologram::TakeUpgradeTargetFromMessage( AActor* target ) { return FPoleLogic::SetUpgradeTarget( *this, target ) || !target; }

AActor* AKRPowerPoleHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	return FPoleLogic::Construct( *this, out_children, constructionID );
}
