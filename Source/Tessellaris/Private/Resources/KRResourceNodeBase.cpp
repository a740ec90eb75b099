/*
 * Gives resource nodes their occupation state, their map marker, their highlight and the box and
 * decal that represent them in the level. Two reveal counters, one local and one replicated, feed
 * UpdateNodeRepresentation, which creates or removes the map representation. Setters for
 * replicated state change the value, apply its effect on the spot and then flush dormancy so that
 * clients receive it. UpdateMeshFromDescriptor builds the components, box before decal, and then
 * sizes both from the descriptor. EndPlay takes back the significance entry and the
 * representation.
 */
#include "Resources/KRResourceNodeBase.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Components/DecalComponent.h"
#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRWhenReady.h"
#include "Materials/Material.h"
#include "Net/UnrealNetwork.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRResourceNodeRepresentation.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceNodeBase )

namespace
{
	const TCHAR* const NodeCollisionProfile = TEXT( "Resource" );
	/** Half the height of a node's box, which is also how far its decal projects. */
	constexpr double NodeHalfHeight = 100.0;

	// A component can still pass IsValid while its destruction is under way, so both tests are
	// needed before it is reused.
	bool IsLiveNodeComponent( const UActorComponent* component ) { return IsValid( component ) && !component->IsBeingDestroyed(); }
}

void AKRResourceNodeBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRResourceNodeBase, mIsOccupied );
	DOREPLIFETIME( AKRResourceNodeBase, mServerMapReveals );
	DOREPLIFETIME( AKRResourceNodeBase, mDoSpawnParticle );
}

void AKRResourceNodeBase::BeginPlay()
{
	Super::BeginPlay();
	// EndPlay tests the same flag to undo this, so the flag must not change while the node is in
	// play.
	if( mAddToSignificanceManager )
	{
		UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	}
}

void AKRResourceNodeBase::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( mAddToSignificanceManager )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
	// The reveals end with the node. Nothing else would ever remove its representation, and a node that is streamed in again makes a new one.
	if( mResourceNodeRepresentation )
	{
		mResourceNodeRepresentation->RemoveActorRepresentation();
		mResourceNodeRepresentation = nullptr;
	}
	Super::EndPlay( endPlayReason );
}

void AKRResourceNodeBase::GainedSignificance_Native()
{
	// A repeated notice is dropped while the node is already significant, so the event runs only
	// on a real change. LostSignificance_Native mirrors this.
	if( !mIsSignificant )
	{
		Execute_GainedSignificance( this );
	}
}

void AKRResourceNodeBase::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		Execute_LostSignificance( this );
	}
}

void AKRResourceNodeBase::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	out_useState.SetUseState( UKRUseState_NonConveyorResource::StaticClass() );
}

FText AKRResourceNodeBase::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	return FText::Format( NSLOCTEXT( "Resource Node", "LookAtDescription_Invalid_Base", "{0}" ), GetResourceName() );
}

// Occupation

void AKRResourceNodeBase::SetIsOccupied( bool occupied )
{
	if( mIsOccupied != occupied )
	{
		mIsOccupied = occupied;
		// Replication does not call the notify function on the server, so it is called by hand.
		// The new value must be stored first, because the function reads it.
		OnRep_IsOccupied();
		FlushNetDormancy();
	}
}

void AKRResourceNodeBase::OnRep_IsOccupied()
{
	if( mIsOccupied && mHighlightParticleSystemComponent )
	{
		// Clearing the flag lets the call below destroy the highlight. Freeing the node later does
		// not set it again here.
		mDoSpawnParticle = false;
		UpdateHighlightParticleSystem();
	}
	RefreshRepresentation();
	OnIsOccupiedChanged( mIsOccupied );
}

void AKRResourceNodeBase::UpdateHighlightParticleSystem()
{
	// This only tears down. With the flag set it leaves things as they are and creates no
	// component.
	if( !mDoSpawnParticle && mHighlightParticleSystemComponent )
	{
		mHighlightParticleSystemComponent->DestroyComponent();
		mHighlightParticleSystemComponent = nullptr;
	}
}

// The map

void AKRResourceNodeBase::ScanResourceNode_Local( float duration )
{
	// Reveals are counted and not flagged, so one ending scan cannot hide a node that another
	// still shows. Two 10-second scans at 0 and 5 seconds give counts of 1 and 2, then 1 at 10
	// seconds and 0 at 15, when the marker goes.
	++mLocalMapReveals;
	UpdateNodeRepresentation();
	// A duration of zero or less sets no timer, and the reveal then lasts until
	// RemoveResourceNodeScan_Local is called or the node ends play.
	if( duration > UE_SMALL_NUMBER && GetWorld() )
	{
		// Each reveal has a timer of its own, so overlapping scans end one by one.
		FTimerHandle Timer;
		GetWorldTimerManager().SetTimer( Timer, this, &AKRResourceNodeBase::RemoveResourceNodeScan_Local, duration );
	}
}

void AKRResourceNodeBase::RemoveResourceNodeScan_Local()
{
	// Stopping at zero keeps a surplus removal from cancelling a later scan: from -1, the next
	// scan would only bring the count back to 0.
	mLocalMapReveals = FMath::Max( mLocalMapReveals - 1, 0 );
	UpdateNodeRepresentation();
}

void AKRResourceNodeBase::ScanResourceNodeScan_Server() { SetServerMapReveals( mServerMapReveals + 1 ); }

void AKRResourceNodeBase::RemoveResourceNodeScan_Server() { SetServerMapReveals( FMath::Max( mServerMapReveals - 1, 0 ) ); }

void AKRResourceNodeBase::SetServerMapReveals( int32 count )
{
	// Calls on clients are ignored. A removal at zero asks for zero again and stops here without a
	// flush.
	if( HasAuthority() && mServerMapReveals != count )
	{
		mServerMapReveals = count;
		UpdateNodeRepresentation();
		FlushNetDormancy();
	}
}

void AKRResourceNodeBase::UpdateNodeRepresentation()
{
	// A client may learn of a reveal before the manager has replicated.
	UKRWhenReady::Call( this,
		[ this ]( AKRActorRepresentationManager& manager )
		{
			// The counters are read when the manager is at hand and not when the update was
			// requested, so a delayed call acts on the current state. One reveal of either kind is
			// enough, and the pointer test keeps repeated calls from adding a second marker.
			const bool IsRevealed = mLocalMapReveals > 0 || mServerMapReveals > 0;
			if( IsRevealed && !mResourceNodeRepresentation )
			{
				mResourceNodeRepresentation = NewObject<UKRResourceNodeRepresentation>( &manager );
				mResourceNodeRepresentation->SetupResourceNodeRepresentation( this );
				manager.AddRepresentation( mResourceNodeRepresentation );
			}
			else if( !IsRevealed && mResourceNodeRepresentation )
			{
				manager.RemoveRepresentation( mResourceNodeRepresentation );
				mResourceNodeRepresentation = nullptr;
			}
		} );
}

void AKRResourceNodeBase::RefreshRepresentation()
{
	// A node that is not on the map has no representation, so there is nothing to refresh.
	if( AKRActorRepresentationManager* const Manager = mResourceNodeRepresentation ? mResourceNodeRepresentation->GetActorRepresentationManager() : nullptr )
	{
		Manager->UpdateRepresentation( mResourceNodeRepresentation );
	}
}

// Components

void AKRResourceNodeBase::UpdateMeshFromDescriptor( bool needRegister )
{
	// Class defaults and archetypes are templates, and components created on them would not belong
	// to a placed node.
	if( HasAnyFlags( EObjectFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) ) )
	{
		return;
	}
	ConditionallySetupComponents( needRegister );
	// Without a decal the function ends here, and the box keeps the extent and profile it has.
	if( !IsLiveNodeComponent( mDecalComponent ) )
	{
		return;
	}

	UMaterialInterface* const Material = UKRResourceDescriptor::GetDecalMaterial( mResourceClass );
	if( mDecalComponent->GetDecalMaterial() != Material )
	{
		mDecalComponent->SetDecalMaterial( Material );
	}
	// The decal looks down, so its X axis is the vertical one.
	const double Size = UKRResourceDescriptor::GetDecalSize( mResourceClass );
	// Both components get the same numbers in a different order. A size of 300 gives the decal
	// (100, 300, 300) and the box (300, 300, 100), as the vertical axis is X for one and Z for the
	// other.
	mDecalComponent->DecalSize = FVector( NodeHalfHeight, Size, Size );
	// DecalSize is a plain field, so writing it does not update what is drawn until the render
	// state is rebuilt.
	mDecalComponent->RecreateRenderState_Concurrent();
	mBoxComponent->SetCollisionProfileName( NodeCollisionProfile );
	mBoxComponent->SetBoxExtent( FVector( Size, Size, NodeHalfHeight ) );
}

void AKRResourceNodeBase::ConditionallySetupComponents( bool needRegister )
{
	// The box must come first: it may become the root to which the decal attaches, and SetupDecal
	// uses it without a null test.
	SetupBox( needRegister );
	SetupDecal( needRegister );
}

void AKRResourceNodeBase::SetupBox( bool needRegister )
{
	if( !IsLiveNodeComponent( mBoxComponent ) )
	{
		// A content class may have brought a box of its own.
		mBoxComponent = Cast<UBoxComponent>( GetRootComponent() );
	}
	if( IsLiveNodeComponent( mBoxComponent ) )
	{
		return;
	}

	mBoxComponent = NewObject<UBoxComponent>( this );
	mBoxComponent->SetCollisionProfileName( NodeCollisionProfile );
	// The new root takes over the transform of the old one, or that of the actor if there was
	// none, so the node stays in place.
	mBoxComponent->SetRelativeTransform( GetRootComponent() ? GetRootComponent()->GetRelativeTransform() : GetActorTransform() );
	mBoxComponent->SetMobility( EComponentMobility::Static );
	SetRootComponent( mBoxComponent );
	if( needRegister )
	{
		mBoxComponent->RegisterComponent();
	}
}

void AKRResourceNodeBase::SetupDecal( bool needRegister )
{
	const bool HasDecal = IsLiveNodeComponent( mDecalComponent );
	// A node that may not have a decal, or whose resource has no material for one, also loses the
	// decal it already has.
	if( !mAllowDecal || !IsValid( UKRResourceDescriptor::GetDecalMaterial( mResourceClass ) ) )
	{
		if( HasDecal )
		{
			mDecalComponent->DestroyComponent();
		}
		mDecalComponent = nullptr;
		return;
	}

	if( !HasDecal )
	{
		mDecalComponent = NewObject<UDecalComponent>( this );
		// The pitch of -90 turns the projection downward. From 75 below the root, a reach of 100
		// each way covers the span from 25 above it to 175 below.
		mDecalComponent->SetRelativeTransform( FTransform( FRotator( -90.0, 0.0, 0.0 ), FVector( 0.0, 0.0, -75.0 ) ) );
		mDecalComponent->SetMobility( EComponentMobility::Static );
		// SetupAttachment is meant for components that are not yet registered, so it has to come
		// before RegisterComponent. An existing decal is moved with AttachToComponent below.
		mDecalComponent->SetupAttachment( GetRootComponent() );
		if( needRegister )
		{
			mDecalComponent->RegisterComponent();
		}
	}
	mBoxComponent->SetCollisionProfileName( NodeCollisionProfile );
	// The root may have been replaced since the decal was made. Keeping the world transform leaves
	// the decal where it lies.
	if( mDecalComponent->GetAttachParent() != GetRootComponent() )
	{
		mDecalComponent->AttachToComponent( GetRootComponent(), FAttachmentTransformRules::KeepWorldTransform );
	}
}

AActor* AKRResourceNodeBase::GetMeshActor() const
{
	// A mesh actor that is gone or about to be destroyed is reported as null.
	AActor* const MeshActor = mMeshActor.Get();
	return IsValid( MeshActor ) ? MeshActor : nullptr;
}
