#include "Representation/KRResourceNodeRepresentation.h"

#include "Engine/Texture2D.h"
#include "Resources/KRResourceNodeBase.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRResourceNodeRepresentation)

void UKRResourceNodeRepresentation::SetupResourceNodeRepresentation( AKRResourceNodeBase* resourceNode )
{
	mResourceNode = resourceNode;
	mRepresentationTexture = UKRResourceDescriptor::GetCompasTexture( resourceNode->GetResourceClass() );
	mActorLocation = resourceNode->GetActorLocation();
	mRepresentationType = ERepresentationType::RT_Resource;
}
