/*
 * Stands in for a wheeled vehicle on the network: the actor carries copies of the vehicle's
 * meshes, bounds, colours and pose, so that it can be shown and represented where the vehicle
 * itself is absent. The server fills it in Init, also after a load, and the replicated fields take
 * the result to the clients. Location queries prefer the live vehicle and fall back on the
 * mAuthoritative fields. Status and possession changes refresh the representation when the value
 * really differs.
 */
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

#include "Buildables/KRBuildableDockingStation.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/Texture2D.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRWheeledVehicleRepresentation.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWheeledVehicleInfo )

AKRWheeledVehicleInfo::AKRWheeledVehicleInfo()
{
	bReplicates = true;
	bAlwaysRelevant = true;
	// The pose travels in mAuthoritativeLocation and mAuthoritativeRotation instead, and
	// ShowWithoutVehicle applies it.
	bReplicateMovement = false;
	SetActorEnableCollision( false );
}

void AKRWheeledVehicleInfo::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mReplicatedVehicle );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mStatus );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mIsFollowingPath );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mIsPossessed );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mTarget );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mCurrentStation );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mIsSimulated );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mIsGhosting );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mAuthoritativeLocation );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mAuthoritativeRotation );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mAuthoritativeLinearVel );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mCurrentFuelClass );
	DOREPLIFETIME( AKRWheeledVehicleInfo, mMapText );
	// Fields from here on go out once, when a connection first receives the actor. They must be
	// filled before that; a later change doesn't reach a client that already has the actor.
	DOREPLIFETIME_CONDITION( AKRWheeledVehicleInfo, mSimulationMovement, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRWheeledVehicleInfo, mActorRepresentationTexture, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRWheeledVehicleInfo, mDefaultRepresentationColor, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRWheeledVehicleInfo, mPlayerNametagColor, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRWheeledVehicleInfo, mBoundingBoxExtent, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRWheeledVehicleInfo, mBoundingBoxOffset, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRWheeledVehicleInfo, mWheelRadius, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRWheeledVehicleInfo, mStaticMeshComponents, COND_InitialOnly );
}

void AKRWheeledVehicleInfo::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		// Must be set first, as AddAsRepresentation returns false without it.
		mIsServerProxy = true;
		AddAsRepresentation();
	}
}

void AKRWheeledVehicleInfo::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	RemoveAsRepresentation();
	// Init creates the component on the server, so clients leave the destruction of their
	// replicated copy to it.
	if( mIsServerProxy && mSimulationMovement )
	{
		mSimulationMovement->DestroyComponent();
	}
}

void AKRWheeledVehicleInfo::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Init rebuilds the movement component and the mesh copies after a load. An info without a
	// vehicle has nothing to stand for and removes itself.
	if( IsValid( mVehicle ) )
	{
		Init( mVehicle );
	}
	else
	{
		Destroy();
	}
}

// Needs a valid vehicle, and one call per actor: each call creates another movement component and
// another set of mesh copies. The vehicle pointer comes first because UpdateNametagColor and
// CopyMeshes read it.
void AKRWheeledVehicleInfo::Init( AKRWheeledVehicle* vehicle )
{
	mVehicle = mReplicatedVehicle = vehicle;
	mIsServerProxy = true;
	mIsSimulated = vehicle->IsSimulated();
	mAuthoritativeLocation = vehicle->GetActorLocation();
	mAuthoritativeRotation = vehicle->GetActorQuat();

	mActorRepresentationTexture = vehicle->mActorRepresentationTexture;
	mCompassMaterialInstance = vehicle->mActorRepresentationCompassMaterial;
	mMapText = vehicle->mMapText;
	mDefaultRepresentationColor = vehicle->GetDefaultRepresentationColor();
	UpdateNametagColor();

	mSimulationMovement = NewObject<UKRSplinePathMovementComponent>( this );
	mSimulationMovement->Init( this, vehicle->GetTargetList( false ) );
	mSimulationMovement->TargetReachedDelegate.BindUObject( this, &AKRWheeledVehicleInfo::OnSimulationTargetReached );
	mSimulationMovement->SetIsReplicated( true );
	mSimulationMovement->RegisterComponent();
	mSimulationMovement->SetActive( true, false );

	// The two false arguments leave out components without collision and child actors. A local box
	// from (-200, -100, 0) to (300, 100, 150) gives the offset (50, 0, 75) and, as half sizes, the
	// extent (250, 100, 75).
	const FBox Bounds = vehicle->CalculateComponentsBoundingBoxInLocalSpace( false, false );
	mBoundingBoxOffset = Bounds.GetCenter();
	mBoundingBoxExtent = Bounds.GetExtent();

	CopyMeshes();
	UpdateCustomizationData( vehicle );
}

// Works in two passes, since a component may be listed before the one it is attached to. The first
// makes the copies and notes the source of each, the second rebuilds the attachments among them.
void AKRWheeledVehicleInfo::CopyMeshes()
{
	ReplicatedMesh = mVehicle->GetMesh()->GetSkeletalMeshAsset();
	GetSkeletalMeshComponent()->SetSkeletalMesh( ReplicatedMesh, true );

	TMap<const USceneComponent*, USceneComponent*> Copies;
	Copies.Add( mVehicle->GetMesh(), GetSkeletalMeshComponent() );
	const TInlineComponentArray<UStaticMeshComponent*> Sources( mVehicle.Get() );
	for( const UStaticMeshComponent* const Source : Sources )
	{
		UStaticMeshComponent* const Copy = NewObject<UStaticMeshComponent>( this );
		Copy->SetIsReplicated( true );
		Copy->SetStaticMesh( Source->GetStaticMesh() );
		Copy->SetRelativeTransform( Source->GetRelativeTransform() );
		Copy->RegisterComponent();
		mStaticMeshComponents.Add( Copy );
		Copies.Add( Source, Copy );
	}
	for( const UStaticMeshComponent* const Source : Sources )
	{
		// FindRef gives null when the parent has no copy, and the piece then stays unattached.
		// KeepRelativeTransform holds on to the offset copied in the first pass, now read against
		// the new parent and socket.
		if( USceneComponent* const Parent = Copies.FindRef( Source->GetAttachParent() ) )
		{
			Copies[ Source ]->AttachToComponent( Parent, FAttachmentTransformRules::KeepRelativeTransform, Source->GetAttachSocketName() );
		}
	}
}

void AKRWheeledVehicleInfo::InitCollisionData()
{
	const USkeletalMesh* const Mesh = mVehicle ? mVehicle->GetMesh()->GetSkeletalMeshAsset() : nullptr;
	const UPhysicsAsset* const Asset = Mesh ? Mesh->GetPhysicsAsset() : nullptr;
	// The name search ignores case. Asking for a sphere or a box lets the code below take element
	// 0 of one of the two.
	const auto IsWheel = []( const USkeletalBodySetup* body )
	{ return body && body->BoneName.ToString().Contains( TEXT( "wheel" ) ) && ( !body->AggGeom.SphereElems.IsEmpty() || !body->AggGeom.BoxElems.IsEmpty() ); };

	float Radius = 0.f;
	if( const TObjectPtr<USkeletalBodySetup>* const Wheel = Asset ? Asset->SkeletalBodySetups.FindByPredicate( IsWheel ) : nullptr )
	{
		const FKAggregateGeom& Shapes = ( *Wheel )->AggGeom;
		// Z is the full height of the box: a box of 80 gives a radius of 40. A sphere wins when
		// the body has both.
		Radius = Shapes.SphereElems.IsEmpty() ? Shapes.BoxElems[ 0 ].Z / 2.f : Shapes.SphereElems[ 0 ].Radius;
	}
	// Covers a missing vehicle, mesh, asset or wheel body as well as a shape of size zero, so the
	// radius doesn't end up as 0.
	mWheelRadius = Radius != 0.f ? Radius : 10.f;
}

FVector AKRWheeledVehicleInfo::GetVehicleLocation() const { return mVehicle ? mVehicle->GetActorLocation() : mAuthoritativeLocation; }

FRotator AKRWheeledVehicleInfo::GetVehicleRotation() const { return mVehicle ? mVehicle->GetActorRotation() : mAuthoritativeRotation.Rotator(); }

bool AKRWheeledVehicleInfo::AddAsRepresentation() { return mIsServerProxy && AddAsRepresentationOfClass( UKRWheeledVehicleRepresentation::StaticClass() ); }

bool AKRWheeledVehicleInfo::UpdateRepresentation_Local()
{
	AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() );
	return Manager && Manager->UpdateRepresentationOfActor( this );
}

void AKRWheeledVehicleInfo::SetVehicleStatus( EVehicleStatus status )
{
	if( status != mStatus )
	{
		mStatus = status;
		VehicleStatusChangedDelegate.Broadcast( status );
		UpdateRepresentation();
	}
}

void AKRWheeledVehicleInfo::SetIsPossessed( bool isPossessed )
{
	if( isPossessed != mIsPossessed )
	{
		mIsPossessed = isPossessed;
		UpdateNametagColor();
		UpdateRepresentation();
	}
}

void AKRWheeledVehicleInfo::UpdateNametagColor()
{
	const AKRPlayerState* const Driver = mVehicle ? mVehicle->GetPlayerState<AKRPlayerState>() : nullptr;
	mPlayerNametagColor = Driver ? Driver->GetNametagColor() : mDefaultRepresentationColor;
}

void AKRWheeledVehicleInfo::SetSimulationVisible( bool isVisible )
{
	mIsSimulationVisible = isVisible;
	UpdateComponentVisibility();
}

void AKRWheeledVehicleInfo::UpdateComponentVisibility()
{
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( this ) )
	{
		Mesh->SetVisibility( mIsSimulationVisible, true );
	}
}

void AKRWheeledVehicleInfo::ShowWithoutVehicle()
{
	// On the path the pose comes from the movement component, and the stored one must not
	// overwrite it.
	if( !mIsFollowingPath )
	{
		SetActorLocationAndRotation( mAuthoritativeLocation, mAuthoritativeRotation ); // Somebody may have driven the vehicle there.
	}
	SetSimulationVisible( mIsSimulated );
}

void AKRWheeledVehicleInfo::OnRep_IsSimulated()
{
	if( !IsValid( mReplicatedVehicle ) )
	{
		ShowWithoutVehicle();
	}
}

void AKRWheeledVehicleInfo::SetIsGhosting( bool isGhosting )
{
	if( isGhosting != mIsGhosting )
	{
		mIsGhosting = isGhosting;
		// A RepNotify doesn't run by itself on the server in C++, so the outline is set by hand
		// here.
		OnRep_IsGhosting();
	}
}

void AKRWheeledVehicleInfo::OnRep_IsGhosting()
{
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( this ) )
	{
		mIsGhosting ? UKRBlueprintFunctionLibrary::ShowOutline( Mesh, EOutlineColor::OC_HOLOGRAM ) : UKRBlueprintFunctionLibrary::HideOutline( Mesh );
	}
}

void AKRWheeledVehicleInfo::OnRep_ReplicatedMesh()
{
	Super::OnRep_ReplicatedMesh();
	// The mesh may arrive after the visibility was decided, so the decision is applied again.
	UpdateComponentVisibility();
}

void AKRWheeledVehicleInfo::UpdateCustomizationData( AKRWheeledVehicle* vehicle )
{
	FFactoryCustomizationData Data = vehicle->GetCustomizationData_Native();
	// The game state is looked up just for data not yet initialised. If there is none, the data is
	// applied as it is.
	if( const AKRGameState* const GameState = Data.IsInitialized() ? nullptr : AKRGameState::Get( GetWorld() ) )
	{
		Data.Initialize( GameState );
	}
	UKRBlueprintFunctionLibrary::ApplyCustomizationPrimitiveData( this, Data );
}
