#include "Blueprints/KRBlueprintProxy.h"

#include "Buildables/KRBuildable.h"
#include "Components/SceneComponent.h"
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
}

void AKRBlueprintProxy::UnregisterBuildable( AKRBuildable* buildable )
{
	mBuildables.Remove( buildable );
	if( mBuildables.IsEmpty() )
	{
		Destroy();
	}
	ForceNetUpdate();
}
