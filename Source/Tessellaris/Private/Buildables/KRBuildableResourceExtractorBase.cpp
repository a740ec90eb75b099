#include "Buildables/KRBuildableResourceExtractorBase.h"

#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRResourceNode.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRBuildableResourceExtractorBase)

static constexpr float MissingResourceSearchRadius = 200.f;

void AKRBuildableResourceExtractorBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( AKRBuildableResourceExtractorBase, mExtractableResource, COND_InitialOnly );
}

void AKRBuildableResourceExtractorBase::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	if( !GetExtractableResource() && mTryFindMissingResource )
	{
		mExtractableResource = TryFindMissingResource();
	}
	if( GetExtractableResource() )
	{
		OnExtractableResourceSet();
	}
}

void AKRBuildableResourceExtractorBase::Destroyed()
{
	if( HasAuthority() && GetWorld() && GetWorld()->IsGameWorld() )
	{
		DisconnectExtractableResource();
	}
	Super::Destroyed();
}

void AKRBuildableResourceExtractorBase::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	if( !IsValid( mExtractableResource ) )
	{
		UE_CLOG( !IsValid( mExtractResourceNode ), LogFactory, Warning,
			TEXT( "No specified extractable resource interface and could not be infer resource from node." ) );
		mExtractableResource = mExtractResourceNode.Get();
		mExtractResourceNode = nullptr;
	}
}

IKRExtractableResourceInterface* AKRBuildableResourceExtractorBase::GetExtractableResource() const
{
	return IsValid( mExtractableResource ) ? Cast<IKRExtractableResourceInterface>( mExtractableResource.Get() ) : nullptr;
}

void AKRBuildableResourceExtractorBase::SetExtractableResource( TScriptInterface<IKRExtractableResourceInterface> resource )
{
	check( resource.GetObject() && !resource->IsOccupied() );
	mExtractableResource = Cast<AActor>( resource.GetObject() );
	if( mExtractableResource )
	{
		OnExtractableResourceSet();
	}
}

void AKRBuildableResourceExtractorBase::SetResourceNode( AKRResourceNode* node ) { SetExtractableResource( node ); }

void AKRBuildableResourceExtractorBase::OnExtractableResourceSet()
{
	if( IKRExtractableResourceInterface* const Resource = GetExtractableResource(); Resource->CanBecomeOccupied() )
	{
		Resource->SetIsOccupied( true );
	}
}

bool AKRBuildableResourceExtractorBase::DisconnectExtractableResource()
{
	IKRExtractableResourceInterface* const Resource = GetExtractableResource();
	if( !Resource || !Resource->CanBecomeOccupied() )
	{
		return false;
	}
	UE_CLOG( !Resource->IsOccupied(), LogGame, Warning, TEXT( "Destroyed miner on resource node that wasn't occupied" ) );
	Resource->SetIsOccupied( false );
	mExtractableResource = nullptr;
	return true;
}

bool AKRBuildableResourceExtractorBase::IsAllowedOnResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const
{
	if( !resource.GetInterface() || ( mRestrictToNodeType && !resource.GetObject()->IsA( mRestrictToNodeType ) ) )
	{
		return false;
	}
	const TSubclassOf<UKRResourceDescriptor> ResourceClass = resource->GetResourceClass();
	return ( !mOnlyAllowCertainResources || mAllowedResources.Contains( ResourceClass ) )
		&& mAllowedResourceForms.Contains( UKRItemDescriptor::GetForm( ResourceClass ) );
}

AActor* AKRBuildableResourceExtractorBase::TryFindMissingResource()
{
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByObjectType( Overlaps, GetActorLocation(), FQuat::Identity, FCollisionObjectQueryParams( FCollisionObjectQueryParams::AllObjects ),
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
