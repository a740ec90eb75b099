#include "Representation/KRActorRepresentationInterface.h"

#include "Engine/Texture2D.h"
#include "Materials/MaterialInterface.h"
#include "Representation/KRActorRepresentationManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActorRepresentationInterface )

/** Returns the manager of the actor's world, or null on a client. */
static AKRActorRepresentationManager* FindManagerWithAuthority( const AActor* actor )
{
	// An actor that a client has spawned for itself has authority too, but its representation would double the one that the server sends.
	AKRActorRepresentationManager* const Manager = actor->HasAuthority() ? AKRActorRepresentationManager::Get( actor->GetWorld() ) : nullptr;
	return Manager && Manager->HasAuthority() ? Manager : nullptr;
}

bool IKRActorRepresentationInterface::AddAsRepresentation() { return AddAsRepresentationOfClass( nullptr ) != nullptr; }

UKRActorRepresentation* IKRActorRepresentationInterface::AddAsRepresentationOfClass( UClass* representationClass )
{
	AActor* const Actor = CastChecked<AActor>( this );
	AKRActorRepresentationManager* const Manager = FindManagerWithAuthority( Actor );
	return Manager ? Manager->CreateAndAddNewRepresentation( Actor, false, representationClass ) : nullptr;
}

bool IKRActorRepresentationInterface::UpdateRepresentation()
{
	AActor* const Actor = CastChecked<AActor>( this );
	AKRActorRepresentationManager* const Manager = FindManagerWithAuthority( Actor );
	return Manager && Manager->UpdateRepresentationOfActor( Actor );
}

bool IKRActorRepresentationInterface::RemoveAsRepresentation()
{
	AActor* const Actor = CastChecked<AActor>( this );
	AKRActorRepresentationManager* const Manager = FindManagerWithAuthority( Actor );
	return Manager && Manager->RemoveRepresentationOfActor( Actor );
}

FVector IKRActorRepresentationInterface::GetRealActorLocation() { return CastChecked<AActor>( this )->GetActorLocation(); }
