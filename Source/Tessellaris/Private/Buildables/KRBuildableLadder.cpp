/*
 * Builds a ladder of any height from a single number, the segment count. OnRep_NumSegments turns
 * that count into the two climbing volumes, the stack of segment meshes and the clearance box, and
 * it is the one place where they are brought into line. It runs at the start of play, after
 * loading, on replication and through SetNumSegments, and running it again with the same count
 * only writes the same values. Code that changes the count directly has to call it afterwards.
 */
#include "Buildables/KRBuildableLadder.h"

#include "Character/KRLadderComponent.h"
#include "Engine/StaticMesh.h"
#include "Hologram/KRLadderHologram.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableLadder )

AKRBuildableLadder::AKRBuildableLadder()
{
	mHologramClass = AKRLadderHologram::StaticClass();
	// Only the type is settled here; the box follows from the height in OnRep_NumSegments.
	mLadderClearance.Type = EClearanceType::CT_Soft;

	const auto CreateVolume = [ this ]( const TCHAR* name, double yaw )
	{
		UKRLadderComponent* const Volume = CreateDefaultSubobject<UKRLadderComponent>( name );
		Volume->SetupAttachment( RootComponent );
		Volume->SetMobility( EComponentMobility::Movable );
		Volume->SetRelativeRotation_Direct( FRotator( 0.0, yaw, 0.0 ) );
		return Volume;
	};
	// The front volume sits on the positive X side and is turned by 180 degrees, the back one sits
	// on the negative side unturned, so both face the plane of the ladder.
	mFrontLadderComponent = CreateVolume( TEXT( "Front Ladder Component" ), 180.0 );
	mBackLadderComponent = CreateVolume( TEXT( "Back Ladder Component" ), 0.0 );
}

void AKRBuildableLadder::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The count is sent only when the actor first replicates to a connection. A later change does
	// not reach clients that already have the ladder.
	DOREPLIFETIME_CONDITION( AKRBuildableLadder, mNumSegments, COND_InitialOnly );
}

void AKRBuildableLadder::BeginPlay()
{
	Super::BeginPlay();
	OnRep_NumSegments();
}

void AKRBuildableLadder::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	OnRep_NumSegments();
}

void AKRBuildableLadder::GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const
{
	Super::GetClearanceData_Implementation( out_data );
	out_data.Add( mLadderClearance );
}

void AKRBuildableLadder::SetNumSegments( int32 numSegments, bool force )
{
	// The lower bound is applied last and wins even over a maximum of zero. With a maximum of 20,
	// a request for 35 gives 20 and one for 0 gives 1.
	const int32 NumSegments = FMath::Max( 1, FMath::Min( numSegments, mMaxSegmentCount ) );
	if( NumSegments != mNumSegments || force )
	{
		mNumSegments = NumSegments;
		OnRep_NumSegments();
	}
}

void AKRBuildableLadder::OnRep_NumSegments()
{
	// A saved ladder may be taller than the content allows today, but a damaged save must not fill the memory with meshes.
	constexpr int32 MaxPlausibleSegments = 1000;
	mNumSegments = FMath::Clamp( mNumSegments, 0, FMath::Max( MaxPlausibleSegments, mMaxSegmentCount ) );

	constexpr double VolumeHalfDepth = 20.0;
	const float Height = GetLadderHeight();
	const FVector Extent( VolumeHalfDepth, mWidth * 0.5f, Height * 0.5f );
	mFrontLadderComponent->SetBoxExtent( Extent );
	// Each box is 40 deep and centred 20 from the ladder, so the two meet at its plane without
	// overlapping. A Height of 400 gives a half extent of 200, and the centre at 200 puts the
	// lower edge at 0.
	mFrontLadderComponent->SetRelativeLocation( FVector( VolumeHalfDepth, 0.0, Extent.Z ) );
	mBackLadderComponent->SetBoxExtent( Extent );
	mBackLadderComponent->SetRelativeLocation( FVector( -VolumeHalfDepth, 0.0, Extent.Z ) );

	UpdateSegmentMeshes();

	const FVector ClearanceCorner( 5.0, 0.45 * mWidth, 0.0 );
	const FVector Bottom( 0.0, 0.0, mMeshHeight * 0.5f );
	mLadderClearance.ClearanceBox = FBox( Bottom - ClearanceCorner, Bottom + ClearanceCorner + FVector( 0.0, 0.0, Height ) );
}

void AKRBuildableLadder::UpdateSegmentMeshes()
{
	constexpr float MaxDrawDistance = 25000.f;
	// Surplus meshes go from the top: shrinking from 5 to 3 removes indexes 4 and 3, and the rest
	// keep their places.
	while( mLadderMeshes.Num() > mNumSegments )
	{
		mLadderMeshes.Pop()->DestroyComponent();
	}
	while( mLadderMeshes.Num() < mNumSegments )
	{
		UKRColoredInstanceMeshProxy* const Mesh = NewObject<UKRColoredInstanceMeshProxy>( this );
		Mesh->SetupAttachment( RootComponent );
		Mesh->SetMobility( EComponentMobility::Movable );
		Mesh->SetCollisionEnabled( ECollisionEnabled::QueryAndPhysics );
		Mesh->SetCachedMaxDrawDistance( MaxDrawDistance );
		mLadderMeshes.Add( Mesh );
	}

	// The meshes kept from before are updated too, so a changed mesh or height applies to the
	// whole ladder. New ones are registered only after they have their place and mesh.
	for( int32 Index = 0; Index < mLadderMeshes.Num(); ++Index )
	{
		UStaticMeshComponent* const Mesh = mLadderMeshes[ Index ];
		Mesh->SetRelativeTransform( FTransform( FRotator( 0.0, 90.0, 0.0 ), FVector( 0.0, 0.0, Index * mMeshHeight ) ) );
		Mesh->SetStaticMesh( mLadderSegmentMesh );
		if( !Mesh->IsRegistered() )
		{
			Mesh->RegisterComponent();
		}
	}
}
