#include "Blueprints/KRBlueprintProxy.h"

#include "Buildables/KRBuildable.h"
#include "Components/SceneComponent.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintProxy )

AKRBlueprintProxy::AKRBlueprintProxy()
{
	bReplicates = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Static );
}

void AKRBlueprintProxy::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( AKRBlueprintProxy, mBlueprintName, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBlueprintProxy, mLocalBounds, COND_InitialOnly );
	DOREPLIFETIME( AKRBlueprintProxy, mBuildables );
	DOREPLIFETIME( AKRBlueprintProxy, mLightweightClassAndIndices );
}

void AKRBlueprintProxy::UnregisterBuildable( AKRBuildable* buildable )
{
	mBuildables.Remove( buildable );
	OnMemberRemoved();
}

void AKRBlueprintProxy::RegisterLightweightInstance( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	FindOrAddLightweightIndiceEntry( buildableClass ).Indices.AddUnique( index );
	ForceNetUpdate();
}

void AKRBlueprintProxy::UnregisterLightweightInstance( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	// A client's lists are the server's. Changing them here would put them out of step with what replication believes the client has.
	if( HasAuthority() )
	{
		FindOrAddLightweightIndiceEntry( buildableClass ).Indices.Remove( index );
		OnMemberRemoved();
	}
}

bool AKRBlueprintProxy::HasAnyLightweightInstances() const
{
	return mLightweightClassAndIndices.ContainsByPredicate( []( const FBuildableClassLightweightIndices& entry ) { return !entry.Indices.IsEmpty(); } );
}

FBuildableClassLightweightIndices& AKRBlueprintProxy::FindOrAddLightweightIndiceEntry( TSubclassOf<AKRBuildable> buildableClass )
{
	for( FBuildableClassLightweightIndices& Entry : mLightweightClassAndIndices )
	{
		if( Entry.BuildableClass.Get() == buildableClass.Get() )
		{
			return Entry;
		}
	}
	FBuildableClassLightweightIndices& Entry = mLightweightClassAndIndices.AddDefaulted_GetRef();
	Entry.BuildableClass = buildableClass;
	return Entry;
}

void AKRBlueprintProxy::OnRep_LightweightIndices()
{
	if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		Lightweights->NotifyInstancesOfBlueprintProxy( mLightweightClassAndIndices, this );
	}
}

void AKRBlueprintProxy::OnMemberRemoved()
{
	if( mBuildables.IsEmpty() && !HasAnyLightweightInstances() )
	{
		Destroy();
	}
	ForceNetUpdate();
}
