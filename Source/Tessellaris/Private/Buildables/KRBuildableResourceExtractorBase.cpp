/*
 * Ties an extractor to the resource it works on and gives that resource back. Both BeginPlay, with
 * authority, and SetExtractableResource lead to OnExtractableResourceSet, which occupies the
 * resource and is the hook that subclasses extend. Disconnecting releases it and then calls the
 * matching release hook. The binding steps themselves are left to KRResourceBinding, and the other
 * methods read the resource through GetExtractableResource.
 */
#include "Buildables/KRBuildableResourceExtractorBase.h"

#include "Buildables/KRResourceBinding.h"
#include "CollisionQueryParams.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Hologram/KRConstructDisqualifier.h"
#include "Hologram/KRResourceExtractorHologram.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRResourceNode.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableResourceExtractorBase )

// In centimetres, so the search reaches 2 m from the actor's location.
static constexpr float MissingResourceSearchRadius = 200.f;

AKRBuildableResourceExtractorBase::AKRBuildableResourceExtractorBase()
{
	mHologramClass = AKRResourceExtractorHologram::StaticClass();
	mMustPlaceOnResourceDisqualifier = UKRCDNeedsResourceNode::StaticClass();
	mCanChangePotential = true;
}

void AKRBuildableResourceExtractorBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Clients receive the resource only with the actor's first replication; a later change of
	// binding is not sent to them.
	DOREPLIFETIME_CONDITION( AKRBuildableResourceExtractorBase, mExtractableResource, COND_InitialOnly );
}

void AKRBuildableResourceExtractorBase::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	// The search is a fallback for an extractor that begins play unbound, and it runs only where a
	// subclass has switched it on.
	if( !GetExtractableResource() && mTryFindMissingResource )
	{
		mExtractableResource = TryFindMissingResource();
	}
	if( GetExtractableResource() )
	{
		// A resource bound before play is announced here too, so the hook can run twice for the
		// same resource and overrides must cope with that.
		OnExtractableResourceSet();
	}
}

void AKRBuildableResourceExtractorBase::Destroyed()
{
	// Not every destruction has to free the resource; the helper decides from the actor's state.
	if( KRResourceBinding::MustReleaseWhenDestroyed( *this ) )
	{
		DisconnectExtractableResource();
	}
	Super::Destroyed();
}

void AKRBuildableResourceExtractorBase::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	if( !KRResourceBinding::RestoreAfterLoad( mExtractableResource, mExtractResourceNode ) )
	{
		// Loading goes on without a resource, and BeginPlay may still find one nearby.
		UE_LOG( LogFactory, Warning, TEXT( "No specified extractable resource interface and could not be infer resource from node." ) );
	}
}

IKRExtractableResourceInterface* AKRBuildableResourceExtractorBase::GetExtractableResource() const
{
	return KRResourceBinding::Resolve( mExtractableResource );
}

void AKRBuildableResourceExtractorBase::SetExtractableResource( TScriptInterface<IKRExtractableResourceInterface> resource )
{
	// The hook runs only when the helper reports a successful binding.
	if( KRResourceBinding::Bind( mExtractableResource, resource ) )
	{
		OnExtractableResourceSet();
	}
}

void AKRBuildableResourceExtractorBase::SetResourceNode( AKRResourceNode* node ) { SetExtractableResource( node ); }

void AKRBuildableResourceExtractorBase::OnExtractableResourceSet() { KRResourceBinding::Occupy( mExtractableResource ); }

bool AKRBuildableResourceExtractorBase::DisconnectExtractableResource()
{
	// When nothing was released, the release hook is skipped and the caller gets false. Otherwise
	// the hook runs after the resource has been given up.
	if( !KRResourceBinding::Release( mExtractableResource ) )
	{
		return false;
	}
	OnExtractableResourceReleased();
	return true;
}

UParticleSystem* AKRBuildableResourceExtractorBase::GetMiningParticle() const
{
	const IKRExtractableResourceInterface* const Resource = GetExtractableResource();
	return Resource ? UKRResourceDescriptor::GetFactoryMiningParticle( Resource->GetResourceClass() ) : nullptr;
}

bool AKRBuildableResourceExtractorBase::IsAllowedOnResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const
{
	// The interface is tested first because the object is dereferenced next. An unset node type
	// means no restriction by type.
	if( !resource.GetInterface() || ( mRestrictToNodeType && !resource.GetObject()->IsA( mRestrictToNodeType ) ) )
	{
		return false;
	}
	const TSubclassOf<UKRResourceDescriptor> ResourceClass = resource->GetResourceClass();
	// The list of resources counts only when its flag is set, but the form is checked in either
	// case, so an empty list of forms allows nothing.
	return ( !mOnlyAllowCertainResources || mAllowedResources.Contains( ResourceClass ) )
		&& mAllowedResourceForms.Contains( UKRItemDescriptor::GetForm( ResourceClass ) );
}

// Returns the resource already bound, if there is one. Otherwise it takes the first overlapping
// actor that CanOccupyResource accepts, which need not be the nearest, or null when none
// qualifies.
AActor* AKRBuildableResourceExtractorBase::TryFindMissingResource()
{
	if( GetExtractableResource() )
	{
		return mExtractableResource;
	}
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByObjectType( Overlaps, GetActorLocation(), FQuat::Identity, FCollisionObjectQueryParams::DefaultObjectQueryParam,
		FCollisionShape::MakeSphere( MissingResourceSearchRadius ) );
	for( const FOverlapResult& Overlap : Overlaps )
	{
		if( CanOccupyResource( Overlap.GetActor() ) )
		{
			return Overlap.GetActor();
		}
	}
	return nullptr;
}
