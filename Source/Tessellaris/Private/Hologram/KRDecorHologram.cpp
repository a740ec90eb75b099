/*
 * Previews a decor piece whose mesh comes from its item descriptor instead of from the component
 * template. BeginPlay looks up the mesh, SetupComponent puts it on the main mesh component, and
 * ConfigureActor hands the same mesh to the finished buildable.
 */
#include "Hologram/KRDecorHologram.h"

#include "Buildables/KRBuildableDecor.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRConstants.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Resources/KRDecorDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDecorHologram )

void AKRDecorHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Sent only with the first replication of the actor, so a later change of the mesh would not
	// reach clients.
	DOREPLIFETIME_CONDITION( AKRDecorHologram, mDecorMesh, COND_InitialOnly );
}

void AKRDecorHologram::BeginPlay()
{
	// The base class sets up the components, which need the mesh.
	if( const TSubclassOf<UKRDecorDescriptor> Descriptor = GetItemDescriptor().Get() )
	{
		// Without a descriptor, mDecorMesh keeps the value it already has, such as a replicated
		// one.
		mDecorMesh = UKRDecorDescriptor::GetDecorMesh( Descriptor );
	}
	Super::BeginPlay();
}

USceneComponent* AKRDecorHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	UStaticMeshComponent* const Template = Cast<UStaticMeshComponent>( componentTemplate );
	// Only the main mesh gets the decor mesh; the base class handles the rest.
	if( !Template || componentName != KRMainMeshName )
	{
		return Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
	}

	UStaticMeshComponent* const Mesh = DuplicateComponent( attachParent, Template, componentName );
	if( UKRColoredInstanceMeshProxy* const Proxy = Cast<UKRColoredInstanceMeshProxy>( Mesh ) )
	{
		Proxy->mBlockInstancing = true;
	}
	// The mesh, tag and collision are set before RegisterComponent, so the component enters the
	// world complete.
	Mesh->SetStaticMesh( mDecorMesh );
	Mesh->ComponentTags.Add( HOLOGRAM_MESH_TAG );
	Mesh->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	UKRBlueprintFunctionLibrary::ShowOutline( Mesh, EOutlineColor::OC_HOLOGRAM );
	Mesh->SetupAttachment( attachParent, attachSocketName );
	Mesh->RegisterComponent();
	return Mesh;
}

void AKRDecorHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	CastChecked<AKRBuildableDecor>( inBuildable )->SetDecorMesh( mDecorMesh );
}
