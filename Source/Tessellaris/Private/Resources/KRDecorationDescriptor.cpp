/*
 * Reads the meshes, materials, scale and actor class of a decoration. The getters accept any item
 * class, so it is the lookup of the decoration descriptor that decides whether there is something
 * to read. The three mesh getters share ReadMesh and differ only in the member they point it to.
 */
#include "Resources/KRDecorationDescriptor.h"

#include "Engine/StaticMesh.h"
#include "GameFramework/Actor.h"
#include "Materials/MaterialInstance.h"
#include "Resources/DescriptorAccess.h"
#include "Resources/KRResourceSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDecorationDescriptor )

// The pointer to member selects which mesh to read. Null stands for a missing descriptor, while a
// descriptor whose mesh is not set gets the default item mesh from the settings.
UStaticMesh* UKRDecorationDescriptor::ReadMesh( const UClass* inClass, TObjectPtr<UStaticMesh> UKRDecorationDescriptor::* mesh, const TCHAR* accessor )
{
	const UKRDecorationDescriptor* const Descriptor = FindDescriptor<UKRDecorationDescriptor>( inClass, accessor );
	if( !Descriptor )
	{
		return nullptr;
	}
	UStaticMesh* const Mesh = Descriptor->*mesh;
	return Mesh ? Mesh : GetDefault<UKRResourceSettings>()->GetDefaultItemMesh();
}

UStaticMesh* UKRDecorationDescriptor::GetGroundMesh( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadMesh( inClass, &UKRDecorationDescriptor::mGroundMesh, TEXT( "KRDecorationDescriptor::GetGroundMesh" ) );
}

UStaticMesh* UKRDecorationDescriptor::GetMesh1p( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadMesh( inClass, &UKRDecorationDescriptor::mMesh1p, TEXT( "KRDecorationDescriptor::GetMesh1p" ) );
}

UStaticMesh* UKRDecorationDescriptor::GetMesh3p( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadMesh( inClass, &UKRDecorationDescriptor::mMesh3p, TEXT( "KRDecorationDescriptor::GetMesh3p" ) );
}

FVector UKRDecorationDescriptor::GetGroundMeshScale( TSubclassOf<UKRItemDescriptor> inClass )
{
	// A missing descriptor gives a zero scale, not a scale of one, so a caller that applies the
	// result unchecked shrinks its mesh to nothing.
	return ReadDescriptor( inClass, &UKRDecorationDescriptor::mGroundMeshScale, FVector::ZeroVector, TEXT( "KRDecorationDescriptor::GetGroundMeshScale" ) );
}

TArray<UMaterialInstance*> UKRDecorationDescriptor::GetFirstPersonMaterialInstances( TSubclassOf<UKRItemDescriptor> inClass )
{
	const UKRDecorationDescriptor* const Descriptor = FindDescriptor<UKRDecorationDescriptor>(
		inClass, TEXT( "KRDecorationDescriptor::GetFirstPersonMaterialInstances" ) );
	// The caller gets an array of its own, and changes to it do not reach the descriptor.
	return Descriptor ? TArray<UMaterialInstance*>( Descriptor->mFirstPersonMaterials ) : TArray<UMaterialInstance*>();
}

TSubclassOf<AActor> UKRDecorationDescriptor::GetDecorationActorClass( TSubclassOf<UKRItemDescriptor> inClass )
{
	return ReadDescriptor( inClass, &UKRDecorationDescriptor::mDecorationActorClass, nullptr, TEXT( "KRDecorationDescriptor::GetDecorationActorClass" ) );
}
