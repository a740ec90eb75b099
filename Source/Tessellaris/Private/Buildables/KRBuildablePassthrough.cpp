/*
 * Builds a hole through a floor: a tube of cap and middle meshes, sized by the thickness of the
 * snapped building, with an optional collision box. The thickness is replicated and BeginPlay
 * settles it before anything is built from it. For clearance checks, the base class finds the
 * foundations around the hole and names them as buildables to ignore. The derived class also
 * remembers the connections snapped to its bottom and top; it passes dismantle look-at events on
 * to their owners and lists these as its dismantle children.
 */
#include "Buildables/KRBuildablePassthrough.h"

#include "AbstractInstanceManager.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRConnectionComponent.h"
#include "Components/BoxComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePassthrough )

void AKRBuildablePassthroughBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePassthroughBase, mSnappedBuildingThickness );
}

void AKRBuildablePassthroughBase::BeginPlay()
{
	// The negated test catches NaN as well as zero and negative values. Both builders below read
	// the thickness, so the fallback has to come first.
	if( !( mSnappedBuildingThickness > 0.f ) )
	{
		mSnappedBuildingThickness = mClearanceHeightMin;
	}
	if( mGenerateTunnelCollision )
	{
		CreateTunnelCollision();
	}
	CreateTube();
	Super::BeginPlay();
}

void AKRBuildablePassthroughBase::CreateTunnelCollision()
{
	UBoxComponent* const Box = NewObject<UBoxComponent>( this, TEXT( "TunnelCollision" ) );
	Box->SetupAttachment( RootComponent );
	// Box extents are half sizes: a thickness of 400 gives 220, so the box is 440 high and sticks
	// out by 20 at both ends.
	Box->SetBoxExtent( FVector( 75.0, 75.0, mSnappedBuildingThickness * 0.5 + 20.0 ) );
	Box->SetCollisionProfileName( TEXT( "BuildingMesh" ) );
	Box->SetMobility( EComponentMobility::Static );
	Box->RegisterComponent();
}

void AKRBuildablePassthroughBase::CreateTube()
{
	// Earlier pieces are removed first, so a second call replaces the tube instead of doubling it.
	for( UStaticMeshComponent* const Piece : mGeneratedMeshComponents )
	{
		Piece->DestroyComponent();
	}
	mGeneratedMeshComponents.Reset();

	for( const FPassthroughTubePiece& Piece : GetTubePieces( mSnappedBuildingThickness ) )
	{
		UStaticMeshComponent* const Mesh = NewObject<UKRColoredInstanceMeshProxy>( this );
		Mesh->SetupAttachment( RootComponent );
		Mesh->SetCollisionEnabled( ECollisionEnabled::QueryAndPhysics );
		Mesh->SetCachedMaxDrawDistance( 50000.f );
		Mesh->SetRelativeLocationAndRotation( Piece.Location, Piece.Rotation );
		Mesh->SetStaticMesh( Piece.Mesh );
		Mesh->RegisterComponent();
		mGeneratedMeshComponents.Add( Mesh );
	}
}

TArray<FPassthroughTubePiece> AKRBuildablePassthroughBase::GetTubePieces( float thickness ) const
{
	// The limit keeps a damaged save from filling the memory.
	constexpr float MaxNumMidPieces = 1000.f;
	// The count is rounded to the nearest: with pieces of 100, a thickness of 400 gives 4, 460
	// gives 5, and 40 gives none, which leaves just the caps. The limit applies before the
	// conversion, so a huge value cannot overflow the integer.
	const int32 NumMidPieces = mMidMeshLength > 0.f ? FMath::FloorToInt( FMath::Min( thickness / mMidMeshLength + 0.5f, MaxNumMidPieces ) ) : 1;
	constexpr float CapInset = 3.f;
	const float HalfThickness = thickness / 2.f;
	const FVector TopCapLocation = FVector::UpVector * ( HalfThickness - CapInset ) + mEndCapTranslation;

	TArray<FPassthroughTubePiece> Pieces;
	// The bottom cap mirrors the top one: its location is negated, translation included, and a
	// roll of 180 degrees turns it over. With no translation, a thickness of 400 puts the caps at
	// -197 and 197.
	Pieces.Add( { mCapMesh, -TopCapLocation, mEndCapRotation + FRotator( 0.0, 0.0, 180.0 ) } );
	for( int32 Index = 0; Index < NumMidPieces; ++Index )
	{
		// Pieces are laid from the bottom face upwards: for a thickness of 400 and a length of 100
		// they are placed at -200, -100, 0 and 100.
		Pieces.Add( { mMidMesh, FVector::UpVector * ( Index * mMidMeshLength - HalfThickness ), mMidMeshRotation } );
	}
	Pieces.Add( { mCapMesh, TopCapLocation, mEndCapRotation } );
	return Pieces;
}

void AKRBuildablePassthroughBase::OverlapCheckFoundations(
	UWorld* world, const FVector& location, const FQuat& rotation, float thickness, TArray<AKRBuildableFoundation*>& out_foundations ) const
{
	FCollisionObjectQueryParams ObjectTypes;
	ObjectTypes.AddObjectTypesToQuery( ECC_WorldStatic );
	ObjectTypes.AddObjectTypesToQuery( ECC_WorldDynamic );
	TArray<FOverlapResult> Overlaps;
	world->OverlapMultiByObjectType(
		Overlaps, location, rotation, ObjectTypes, FCollisionShape::MakeBox( FVector( mClearanceThickness, mClearanceThickness, thickness ) / 2.0 ) );

	for( const FOverlapResult& Overlap : Overlaps )
	{
		AActor* Actor = Overlap.GetActor();
		// An overlap with instanced geometry reports the manager as its actor, so the buildable
		// has to be looked up from the instance. A lightweight instance is turned into a temporary
		// buildable; others give their owner.
		if( Cast<AAbstractInstanceManager>( Actor ) )
		{
			FInstanceHandle Instance;
			if( !AAbstractInstanceManager::ResolveOverlap( Overlap, Instance ) )
			{
				continue;
			}
			FLightweightBuildableInstanceRef Lightweight;
			Actor = AKRLightweightBuildableSubsystem::ResolveLightweightInstance( Instance, Lightweight ) ? Lightweight.SpawnTemporaryBuildable()
																										  : Instance.GetOwner();
		}
		if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Actor ) )
		{
			// Results are appended without a check for duplicates, so a foundation hit by several
			// overlaps can be listed more than once.
			out_foundations.Add( Foundation );
		}
	}
}

void AKRBuildablePassthroughBase::GetIgnoredBuildablesForClearance( TArray<AKRBuildable*>& out_buildables ) const
{
	out_buildables.AddUnique( const_cast<AKRBuildablePassthroughBase*>( this ) );

	TArray<AKRBuildableFoundation*> Foundations;
	OverlapCheckFoundations( GetWorld(), GetActorLocation(), GetActorQuat(), mSnappedBuildingThickness, Foundations );
	for( AKRBuildableFoundation* const Foundation : Foundations )
	{
		out_buildables.Add( Foundation );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The floor hole for lifts and pipes

void AKRBuildablePassthrough::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePassthrough, mBottomSnappedConnection );
	DOREPLIFETIME( AKRBuildablePassthrough, mTopSnappedConnection );
}

void AKRBuildablePassthrough::SetBottomSnappedConnection( UKRConnectionComponent* connection )
{
	mBottomSnappedConnection = connection;
	// The actor may be dormant, and without the flush clients might not get the new value.
	FlushNetDormancy();
}

void AKRBuildablePassthrough::SetTopSnappedConnection( UKRConnectionComponent* connection )
{
	mTopSnappedConnection = connection;
	FlushNetDormancy();
}

void AKRBuildablePassthrough::OnAttachedBuildableDismantled( AKRBuildable* buildable )
{
	if( mBottomSnappedConnection && mBottomSnappedConnection->GetOwner() == buildable )
	{
		mBottomSnappedConnection = nullptr;
	}
	else if( mTopSnappedConnection && mTopSnappedConnection->GetOwner() == buildable )
	{
		mTopSnappedConnection = nullptr;
	}
	else
	{
		UE_LOG( LogGame, Warning, TEXT( "OnAttachedBuildableDismantled called from (%s) but no registered buildable was found! " ), *GetFullName() );
	}
	FlushNetDormancy();
}

bool AKRBuildablePassthrough::ReplaceSnappedConnection( const UKRConnectionComponent* oldConnection, UKRConnectionComponent* newConnection )
{
	// The top is compared first. A null oldConnection matches an empty side, so such a call fills
	// a free end instead of returning false.
	if( mTopSnappedConnection == oldConnection )
	{
		SetTopSnappedConnection( newConnection );
		return true;
	}
	if( mBottomSnappedConnection == oldConnection )
	{
		SetBottomSnappedConnection( newConnection );
		return true;
	}
	return false;
}

bool AKRBuildablePassthrough::GetValidAttachDirection( FVector& out_direction ) const
{
	if( mBottomSnappedConnection && mTopSnappedConnection )
	{
		return false;
	}
	// A taken bottom leaves up, a taken top leaves down. With both free the vector is zero and the
	// result still true, so callers must be ready for a zero direction.
	out_direction = mBottomSnappedConnection ? FVector::UpVector : mTopSnappedConnection ? -FVector::UpVector : FVector::ZeroVector;
	return true;
}

TArray<AKRBuildable*> AKRBuildablePassthrough::GetSnappedBuildables() const
{
	TArray<AKRBuildable*> Buildables;
	for( const UKRConnectionComponent* const Connection : { mBottomSnappedConnection.Get(), mTopSnappedConnection.Get() } )
	{
		// Empty ends and owners that are not buildables are skipped. A buildable snapped at both
		// ends appears twice, so the callers that fill lists use AddUnique.
		if( AKRBuildable* const Buildable = Connection ? Cast<AKRBuildable>( Connection->GetOwner() ) : nullptr )
		{
			Buildables.Add( Buildable );
		}
	}
	return Buildables;
}

void AKRBuildablePassthrough::StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	Super::StartIsLookedAtForDismantle_Implementation( byCharacter );
	for( AKRBuildable* const Snapped : GetSnappedBuildables() )
	{
		// Going through Execute_ also reaches Blueprint overrides, which a direct call to the
		// _Implementation method would bypass.
		IKRDismantleInterface::Execute_StartIsLookedAtForDismantle( Snapped, byCharacter );
	}
}

void AKRBuildablePassthrough::StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	Super::StopIsLookedAtForDismantle_Implementation( byCharacter );
	for( AKRBuildable* const Snapped : GetSnappedBuildables() )
	{
		IKRDismantleInterface::Execute_StopIsLookedAtForDismantle( Snapped, byCharacter );
	}
}

void AKRBuildablePassthrough::GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const
{
	Super::GetChildDismantleActors_Implementation( out_childDismantleActors );
	for( AKRBuildable* const Snapped : GetSnappedBuildables() )
	{
		out_childDismantleActors.AddUnique( Snapped );
	}
}

void AKRBuildablePassthrough::GetIgnoredBuildablesForClearance( TArray<AKRBuildable*>& out_buildables ) const
{
	Super::GetIgnoredBuildablesForClearance( out_buildables );
	for( AKRBuildable* const Snapped : GetSnappedBuildables() )
	{
		// Buildables attached to the hole meet it by design, so they must not count as obstacles
		// to its clearance.
		out_buildables.AddUnique( Snapped );
	}
}
