/*
 * Places a building by its pipe connection, either joined to a compatible connection near the aim
 * or standing by itself. SetHologramLocationAndRotation looks for the connection at each update
 * and stores it, and the clearance, floor and link checks then depend on whether one is stored.
 * ConfigureComponents makes the actual link on the finished building.
 */
#include "Hologram/KRPipePartHologram.h"

#include "Hologram/KRPipeSnapping.h"
#include "Math/RotationMatrix.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipePartHologram )

void AKRPipePartHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPipePartHologram, mSnappedConnectionComponent );
}

void AKRPipePartHologram::BeginPlay()
{
	Super::BeginPlay();
	// Takes the first connection found. ConfigureComponents picks the building's connection in the
	// same way, so the two have to correspond.
	mSnapConnection = FindComponentByClass<UKRPipeConnectionComponentBase>();
}

// --- Placement ---

UKRPipeConnectionComponentBase* AKRPipePartHologram::FindConnectionAt( const FHitResult& hitResult ) const
{
	UKRPipeConnectionComponentBase* const Connection = UKRPipeConnectionComponentBase::FindCompatibleOverlappingConnection(
		mSnapConnection, hitResult.Location, hitResult.GetActor(), KRPipeSnapping::SearchRadius );
	// Two entrances that are joined to each other would stand in one place, and leave no connection for a tube.
	return Connection && Connection->GetOwner()->GetClass() != mBuildClass ? Connection : nullptr;
}

bool AKRPipePartHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	// A connection in reach makes the hit valid even on an actor that the base class would refuse.
	return IsValid( FindConnectionAt( hitResult ) ) || Super::IsValidHitResult( hitResult );
}

void AKRPipePartHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	// A miss stores null, so a hologram that leaves a connection returns to ordinary placement.
	mSnappedConnectionComponent = FindConnectionAt( hitResult );
	if( mSnappedConnectionComponent )
	{
		SnapToConnection( mSnappedConnectionComponent, hitResult.Location );
	}
	else
	{
		Super::SetHologramLocationAndRotation( hitResult );
	}
}

// Turns the own connection to face back into the target and moves the whole hologram until the two
// connectors meet. The hit location decides on which side of the target it stands.
void AKRPipePartHologram::SnapToConnection( UKRPipeConnectionComponentBase* connection, const FVector& location )
{
	const FVector Facing = -KRPipeSnapping::GetLeaveDirection( *connection, location );
	KRPipeSnapping::MoveConnectionTo(
		*this, *mSnapConnection, FTransform( FRotationMatrix::MakeFromX( Facing ).ToQuat(), connection->GetConnectorLocation() ) );
}

bool AKRPipePartHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	mIsChanged = true;
	return true;
}

// A nudge would pull the joined connections apart.
bool AKRPipePartHologram::CanNudgeHologram() const { return !IsValid( mSnappedConnectionComponent ); }

// --- Checks and construction ---

void AKRPipePartHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	if( mSnappedConnectionComponent )
	{
		// The joined building touches this one by design, so it must not block the placement.
		out_ignoredActors.AddUnique( mSnappedConnectionComponent->GetOwner() );
	}
}

void AKRPipePartHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	if( mSnappedConnectionComponent && !KRPipeSnapping::CanLink( mSnapConnection, mSnappedConnectionComponent ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

// A joined part is held by its connection and needs no floor.
void AKRPipePartHologram::CheckValidFloor()
{
	if( !mSnappedConnectionComponent )
	{
		Super::CheckValidFloor();
	}
}

void AKRPipePartHologram::CheckBlueprintCommingling()
{
	Super::CheckBlueprintCommingling();
	CheckSnappedEndForCommingling( mSnappedConnectionComponent );
}

void AKRPipePartHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	Super::ConfigureComponents( inBuildable );
	// Availability is tested again at the moment of linking, and a snap-only support gets no link
	// at all. In both cases the building is left standing without one.
	if( KRPipeSnapping::IsAvailableTo( mSnapConnection, mSnappedConnectionComponent ) && !KRPipeSnapping::IsSnapOnly( mSnappedConnectionComponent ) )
	{
		inBuildable->FindComponentByClass<UKRPipeConnectionComponentBase>()->SetConnection( mSnappedConnectionComponent );
	}
}
