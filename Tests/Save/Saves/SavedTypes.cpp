/*
 * Gives each saved test actor a scene root and one part.
 */
#include "SavedTypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(SavedTypes)

ASavedActor::ASavedActor()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
	Part = CreateDefaultSubobject<USavedPart>(TEXT("Part"));
}
