/*
 * Takes the instigator, cost and speed of a build effect, and makes plain mesh copies. The setters
 * work only until the component is registered; later calls change nothing and give no message.
 */
#include "Factory/KRMaterialEffect_Build.h"

#include "Components/StaticMeshComponent.h"
#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMaterialEffect_Build )

// The copy is not attached to anything, so it stays at the given transform even if its owner
// moves.
UStaticMeshComponent* UKRMaterialEffect_Build::CreateMeshCopy( AActor& owner, UStaticMesh* mesh, const FTransform& transform )
{
	UStaticMeshComponent* const Copy = NewObject<UStaticMeshComponent>( &owner );
	Copy->SetStaticMesh( mesh );
	Copy->SetWorldTransform( transform );
	Copy->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	Copy->RegisterComponent();
	return Copy;
}

void UKRMaterialEffect_Build::SetInstigator( AActor* instigator )
{
	if( !IsRegistered() )
	{
		mInstigator = instigator;
	}
}

void UKRMaterialEffect_Build::SetCost( const TArray<FItemAmount>& cost )
{
	if( !IsRegistered() )
	{
		mCost = cost;
	}
}

void UKRMaterialEffect_Build::SetSpeed( float speed )
{
	if( !IsRegistered() )
	{
		mSpeed = speed;
	}
}
