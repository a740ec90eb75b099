/*
 * Finds the ground below the leg sockets of a building and creates the leg and foot meshes that
 * reach it. TraceFeetOffsets only returns what it finds; the replicated mCachedFeetOffset is what
 * loading repairs and CreateLegInstances draws. A foot is tied to its socket by the number in the
 * socket's name, where 0 means no foot. Its offset is a height relative to the origin of the
 * actor, not to the socket.
 */
#include "Buildables/KRFactoryLegsComponent.h"

#include "CollisionQueryParams.h"
#include "Components/MeshComponent.h"
#include "Engine/HitResult.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRFactoryCustomization.h"
#include "Factory/KRFactorySettings.h"
#include "GameFramework/Actor.h"
#include "KRLogCategories.h"
#include "Misc/DefaultValueHelper.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactoryLegsComponent )

namespace
{
	constexpr int32 FirstSaveVersionWithSoundLegs = 20;
	constexpr float FootTraceRadius = 2.f;
	constexpr float LegDrawDistance = 20000.f;

	/** Returns how deep a foot sinks into sloping ground, so that none of its corners hangs in the air. Slopes beyond 45 degrees count as 45. */
	float GetFootSinkDepth( const UStaticMesh& footMesh, const FVector& groundNormal )
	{
		const float FootHeight = float( footMesh.GetBoundingBox().GetSize().Z );
		// Runs from 0 on flat ground to 1 at 45 degrees. For a foot 20 units high, a normal with a
		// Z of 0.8535 gives 0.5 and a depth of 9; at 45 degrees the depth is 18.
		const float Steepness = ( 1.f - FMath::Max( float( groundNormal.Z ), 0.707f ) ) / 0.293f;
		return 0.5f * FootHeight * Steepness * 1.8f;
	}

	FInstanceData MakeLegInstance( UStaticMesh* mesh, const FTransform& transform )
	{
		FInstanceData Instance;
		Instance.StaticMesh = mesh;
		Instance.RelativeTransform = transform;
		Instance.CollisionProfileName = TEXT( "BlockAll" );
		Instance.NumCustomDataFloats = KRCustomDataIndex::NumPerInstance;
		Instance.MaxDrawDistance = LegDrawDistance;
		return Instance;
	}
}

// Members are initialized in the order of their declaration, so FeetIndex must be declared before
// IsValidOffset, which reads it.
FFeetOffset::FFeetOffset( FName socketName )
	: FeetIndex( static_cast<uint8>( GetFeetIndexFromSocketName( socketName ) ) )
	, IsValidOffset( FeetIndex != 0 )
{}

// Reads the number from the two characters after the prefix: "foot_07" gives 7 and "foot_12" gives
// 12. Names of another length, such as "foot_1", and text that is not a number give 0.
int32 FFeetOffset::GetFeetIndexFromSocketName( FName socketName )
{
	FString Digits = socketName.ToString();
	Digits.RemoveFromStart( TEXT( "foot_" ), ESearchCase::IgnoreCase );
	if( Digits.Len() != 2 )
	{
		return 0;
	}

	// A leading zero would make the number octal.
	Digits.RemoveFromStart( TEXT( "0" ) );
	int32 Number = 0;
	return FDefaultValueHelper::ParseInt( Digits, Number ) ? Number : 0;
}

// Reverses GetFeetIndexFromSocketName. The number is padded to two digits, as that method accepts
// no other length: 7 becomes "foot_07".
FName FFeetOffset::GetSocketName() const { return FeetIndex == 0 ? FName() : FName( *FString::Printf( TEXT( "foot_%02u" ), uint32( FeetIndex ) ) ); }

UKRFactoryLegsComponent::UKRFactoryLegsComponent() { SetIsReplicatedByDefault( true ); }

void UKRFactoryLegsComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRFactoryLegsComponent, mCachedFeetOffset );
}

void UKRFactoryLegsComponent::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// A building saved without feet stays without them; the repairs below apply only to a list
	// that has entries.
	if( mCachedFeetOffset.IsEmpty() )
	{
		return;
	}
	if( saveVersion < FirstSaveVersionWithSoundLegs )
	{
		UE_LOG( LogFactory, Log, TEXT( "Setting legs to 0 in building %s." ), *GetFullNameSafe( GetOwner() ) );
		SetFeetOffsetsToZero();
	}

	// The set drops repeated numbers. With four sockets, the feet 1, 2, 2 and 4 leave three
	// numbers, which reveals the duplicate.
	TSet<uint8> FootNumbers;
	for( const FFeetOffset& Foot : mCachedFeetOffset )
	{
		FootNumbers.Add( Foot.FeetIndex );
	}
	// Zero is looked for first, because it counts as a number of its own: 0, 1, 2 and 3 would pass
	// the comparison with four sockets.
	if( FootNumbers.Contains( 0 ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "Found uninitialized legs in building %s." ), *GetFullNameSafe( GetOwner() ) );
		SetFeetOffsetsToZero();
	}
	else if( FootNumbers.Num() < mLegSocketNames.Num() )
	{
		UE_LOG( LogFactory, Warning, TEXT( "Found duplicate legs in building %s." ), *GetFullNameSafe( GetOwner() ) );
		SetFeetOffsetsToZero();
	}

	// This only reports. The numbers can differ even after a reset, since sockets without a valid
	// foot number get no entry.
	UE_CLOG( mCachedFeetOffset.Num() != mLegSocketNames.Num(), LogFactory, Warning,
		TEXT( "Found missmatching number of legs (%i) and sockets (%i) in building %s." ), mCachedFeetOffset.Num(), mLegSocketNames.Num(),
		*GetFullNameSafe( GetOwner() ) );
}

// Returns one entry per socket name, in the same order and including feet that found no ground, or
// an empty list without a parent mesh. The transform is a parameter, so a place can be tested
// where the building does not stand.
TArray<FFeetOffset> UKRFactoryLegsComponent::TraceFeetOffsets( const FTransform& actorTransform, const AActor* actorToIgnore ) const
{
	TArray<FFeetOffset> Feet;
	if( GetParentMesh() )
	{
		for( const FName SocketName : mLegSocketNames )
		{
			Feet.Add( TraceFootOffset( SocketName, actorTransform, actorToIgnore ) );
		}
	}
	return Feet;
}

// There are three results: a default offset if the name or socket is unusable, a numbered but
// invalid offset of 0 if no ground is in reach, and a valid offset otherwise.
FFeetOffset UKRFactoryLegsComponent::TraceFootOffset( FName socketName, const FTransform& actorTransform, const AActor* actorToIgnore ) const
{
	const UMeshComponent* const Mesh = GetParentMesh();
	const uint8 FootNumber = FFeetOffset( socketName ).FeetIndex;
	if( FootNumber == 0 || !Mesh || !Mesh->DoesSocketExist( socketName ) )
	{
		return FFeetOffset();
	}

	const FVector Socket = actorTransform.TransformPosition( Mesh->GetSocketTransform( socketName, RTS_Actor ).GetLocation() );
	const float MaxLength = GetMaxLegLength();

	FCollisionQueryParams Params;
	Params.bIgnoreTouches = true;
	// A sweep that begins inside a shape does not report that shape, and can still find the ground
	// further down.
	Params.bFindInitialOverlaps = false;
	Params.AddIgnoredActor( actorToIgnore );

	FHitResult Hit;
	// The sweep starts above the socket so that it also finds ground that is higher than the
	// socket. With a maximum of 500 it runs from 400 above to 500 below.
	if( !GetWorld()->SweepSingleByChannel( Hit, Socket + FVector( 0, 0, 0.8f * MaxLength ), Socket - FVector( 0, 0, MaxLength ), FQuat::Identity,
			ECC_WorldStatic, FCollisionShape::MakeSphere( FootTraceRadius ), Params ) )
	{
		return FFeetOffset( FootNumber, 0.f, false );
	}

	// The hit location is the centre of the sphere, so its radius is subtracted to reach the
	// ground. A centre at 102 below an actor at 150 gives 102 - 2 - 150 = -50.
	float OffsetZ = float( Hit.Location.Z - FootTraceRadius - actorTransform.GetTranslation().Z );
	if( const UStaticMesh* const FootMesh = GetFootMesh() )
	{
		OffsetZ -= GetFootSinkDepth( *FootMesh, Hit.Normal );
	}
	return FFeetOffset( FootNumber, OffsetZ, true );
}

// Builds the list anew from the socket names, which also removes duplicates and feet with the
// number 0 from a loaded list.
void UKRFactoryLegsComponent::SetFeetOffsetsToZero()
{
	mCachedFeetOffset.Reset();
	for( const FName SocketName : mLegSocketNames )
	{
		if( const FFeetOffset Foot( SocketName ); Foot.IsValidOffset )
		{
			mCachedFeetOffset.Add( Foot );
		}
	}
}

float UKRFactoryLegsComponent::GetMaxLegLength() const
{
	// An override of zero or less counts as not set, and the common factory setting applies.
	return mMaxLegLengthOverride > KINDA_SMALL_NUMBER ? mMaxLegLengthOverride : UKRFactorySettings::Get()->mMaxFeetLength;
}

UStaticMesh* UKRFactoryLegsComponent::GetLegMesh() const { return mLegMeshOverride ? mLegMeshOverride : UKRFactorySettings::Get()->mLegMesh; }

UStaticMesh* UKRFactoryLegsComponent::GetFootMesh() const { return mFootMeshOverride ? mFootMeshOverride : UKRFactorySettings::Get()->mFootMesh; }

bool UKRFactoryLegsComponent::HasValidLegs() const
{
	// Every foot passes this test when the minimum is -1.
	return mCachedFeetOffset.ContainsByPredicate( [ this ]( const FFeetOffset& foot ) { return FMath::Abs( foot.OffsetZ ) > mMinimumLegLength; } );
}

void UKRFactoryLegsComponent::CreateLegInstances( TArray<FInstanceData>& out_instances ) const
{
	if( !GetParentMesh() )
	{
		UE_LOG( LogFactory, Warning, TEXT( "Can't setup legs on '%s' as the component '%s' isn't attached to a mesh component." ), *GetNameSafe( GetOwner() ),
			*GetName() );
	}
	else if( mLegSocketNames.IsEmpty() )
	{
		UE_LOG( LogFactory, Warning, TEXT( "No leg sockets specified on '%s', component '%s'. Consider adding sockets or removing component." ),
			*GetNameSafe( GetOwner() ), *GetName() );
	}
	else if( HasValidLegs() )
	{
		// HasValidLegs needs just one foot beyond the minimum, and then the short ones are drawn
		// as well.
		for( const FFeetOffset& Foot : mCachedFeetOffset )
		{
			CreateFootInstanced( Foot, out_instances );
		}
	}
}

void UKRFactoryLegsComponent::CreateFootInstanced( const FFeetOffset& foot, TArray<FInstanceData>& out_instances ) const
{
	const UMeshComponent* const Mesh = GetParentMesh();
	const FName SocketName = foot.GetSocketName();
	if( !Mesh || SocketName.IsNone() || !Mesh->DoesSocketExist( SocketName ) )
	{
		return;
	}

	const FTransform Socket = Mesh->GetSocketTransform( SocketName, RTS_Actor );
	// The socket transform in actor space includes the scale of the mesh, which is divided out
	// here. A mesh scaled by 2 with an unscaled socket gives 2 / 2 = 1.
	const FVector Scale = mLegScale * Socket.GetScale3D() / Mesh->GetRelativeScale3D();
	const double Length = foot.OffsetZ - Socket.GetLocation().Z; // Negative when the ground is below the socket.

	UStaticMesh* const LegMesh = GetLegMesh();
	// BoxExtent is half the size of the bounds, hence the doubling.
	const double LegMeshHeight = LegMesh ? 2. * LegMesh->GetBounds().BoxExtent.Z : 0.;
	// With a socket at 30 and an offset of -50 the length is -80, and a leg mesh 40 high is
	// stretched by 2. A missing or flat mesh keeps a factor of 1 to avoid a division by zero.
	const double Stretch = LegMeshHeight > 0. ? FMath::Abs( Length ) / LegMeshHeight : 1.;

	out_instances.Add( MakeLegInstance( LegMesh, FTransform( Socket.GetRotation(), Socket.GetLocation(), Scale * FVector( 1, 1, Stretch ) ) ) );
	// Adding the length to the socket height leads back to OffsetZ. The foot takes the scale
	// without the stretch, so it keeps its shape on long legs.
	out_instances.Add( MakeLegInstance( GetFootMesh(), FTransform( Socket.GetRotation(), Socket.GetLocation() + FVector( 0, 0, Length ), Scale ) ) );
}

const UMeshComponent* UKRFactoryLegsComponent::GetParentMesh() const { return Cast<UMeshComponent>( GetAttachParent() ); }
