/*
 * Builds a snow cannon from a base mesh and a head mesh that is tilted to a stored angle.
 * SetCannonAngle stores the clamped angle without moving anything; the head turns when
 * UpdateCannonMesh runs, which BeginPlay does before the parent's BeginPlay. The angle therefore
 * has to be set before play begins, or UpdateCannonMesh called again afterwards.
 */
#include "Buildables/KRBuildableSnowCannon.h"

#include "KRBlueprintFunctionLibrary.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSnowCannon )

AKRBuildableSnowCannon::AKRBuildableSnowCannon()
{
	const auto CreateMesh = [ this ]( const TCHAR* name )
	{
		UKRColoredInstanceMeshProxy* const Mesh = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( name );
		Mesh->SetupAttachment( RootComponent );
		Mesh->SetCollisionProfileName( TEXT( "BuildingMesh" ) );
		return Mesh;
	};
	mBaseMeshComponent = CreateMesh( TEXT( "Base Mesh Component" ) );
	mHeadMeshComponent = CreateMesh( TEXT( "Head Mesh Component" ) );
	mHeadMeshComponent->ComponentTags.Add( TEXT( "HologramIgnore" ) ); // The hologram has a head of its own.
}

void AKRBuildableSnowCannon::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Sent with the actor's first replication and not again, so a later change does not reach
	// clients that already have it.
	DOREPLIFETIME_CONDITION( AKRBuildableSnowCannon, mCannonAngle, COND_InitialOnly );
}

void AKRBuildableSnowCannon::BeginPlay()
{
	UpdateCannonMesh();
	Super::BeginPlay();
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRBuildableSnowCannon::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
}

// With limits of 0 to 45, a request of 60 is stored as 45 and one of -10 as 0.
void AKRBuildableSnowCannon::SetCannonAngle( int32 angle ) { mCannonAngle = FMath::Max( FMath::Min( angle, mAngleLimit.Max ), mAngleLimit.Min ); }

void AKRBuildableSnowCannon::UpdateCannonMesh()
{
	const int32 Angle = FMath::Max( FMath::Min( mCannonAngle, mAngleLimit.Max ), mAngleLimit.Min );
	// A static component cannot be moved during play, so the head is movable for just this
	// rotation.
	mHeadMeshComponent->SetMobility( EComponentMobility::Movable );
	mHeadMeshComponent->SetRelativeRotation( FRotator( Angle + mAngleOffset, 0.0, 0.0 ) );
	mHeadMeshComponent->SetMobility( EComponentMobility::Static );
}
