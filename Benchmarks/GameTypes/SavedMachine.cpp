#include "SavedMachine.h"

#include "Components/SceneComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(SavedMachine)

ASavedMachine::ASavedMachine()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
	Store = CreateDefaultSubobject<USavedStore>(TEXT("Store"));
}
