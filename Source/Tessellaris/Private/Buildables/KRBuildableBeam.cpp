/*
 * Keeps a beam in line with its replicated length. SetLength changes the length on the server, and
 * OnRep_Length passes it on to the mesh proxy, the instances and the end attachment point. The
 * same function runs after loading, at the end of a build effect and, where no effect is due, at
 * begin play.
 */
#include "Buildables/KRBuildableBeam.h"

#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableBeam )

/** A beam may exceed a whole number of default lengths by this much before it counts as one more. */
static constexpr float BeamCostTolerance = 10.f;

AKRBuildableBeam::AKRBuildableBeam( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mEndAttachmentPoint.Type = UKRBeamAttachmentPoint::StaticClass();
	mEndAttachmentPoint.Owner = this;
	if( mMeshComponentProxy )
	{
		// A static component cannot be rescaled during play, which is what OnRep_Length does.
		mMeshComponentProxy->SetMobility( EComponentMobility::Stationary );
	}
}

void AKRBuildableBeam::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableBeam, mLength );
}

void AKRBuildableBeam::BeginPlay()
{
	Super::BeginPlay();

	// With a build effect, its end applies the length.
	if( !IsPlayingBuildEffect() && !mIsMultiSpawnedBuildable )
	{
		OnRep_Length();
	}
}

void AKRBuildableBeam::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	OnRep_Length();
}

void AKRBuildableBeam::OnBuildEffectFinished()
{
	Super::OnBuildEffectFinished();
	OnRep_Length();
}

void AKRBuildableBeam::OnBuildEffectActorFinished()
{
	Super::OnBuildEffectActorFinished();
	OnRep_Length();
}

void AKRBuildableBeam::GetAttachmentPoints( TArray<const FKRAttachmentPoint*>& out_points ) const
{
	Super::GetAttachmentPoints( out_points );
	out_points.Add( &mEndAttachmentPoint );
}

// Counts begun default lengths, less the tolerance. With a default of 400, a beam of 805 gives 795
// / 400, rounded up to 2, while 815 gives 805 / 400 and thus 3. The result is at least 1.
int32 AKRBuildableBeam::GetDismantleRefundReturnsMultiplier() const
{
	return mDefaultLength > 0.f ? FMath::Max( FMath::CeilToInt( ( mLength - BeamCostTolerance ) / mDefaultLength ), 1 ) : 1;
}

void AKRBuildableBeam::SetLength( float length )
{
	if( HasAuthority() )
	{
		// A class without a maximum has a fixed length, so the requested one is ignored.
		mLength = mMaxLength > 0.f ? FMath::Min( length, mMaxLength ) : mDefaultLength;
		OnRep_Length();
		// A dormant actor would not send the new length without this.
		FlushNetDormancy();
	}
}

void AKRBuildableBeam::OnRep_Length()
{
	if( mLength <= 0.f || mDefaultLength <= 0.f )
	{
		return;
	}

	const FVector Scale( 1., 1., mLength / mDefaultLength );
	if( IsValid( mMeshComponentProxy ) )
	{
		mMeshComponentProxy->SetRelativeScale3D( Scale );
	}
	for( FInstanceHandle* const Handle : mInstanceHandles )
	{
		Handle->SetInstanceScale( Scale );
	}
	mEndAttachmentPoint.RelativeTransform.SetLocation( FVector::ForwardVector * mLength );
}

AKRBuildableBeamLightweight::AKRBuildableBeamLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( MeshComponentFName ) )
{}
