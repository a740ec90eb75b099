#include "InputCoreTypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(InputCoreTypes)

const FKey EKeys::Enter(TEXT("Enter"));
const FKey EKeys::Escape(TEXT("Escape"));
const FKey EKeys::SpaceBar(TEXT("SpaceBar"));
const FKey EKeys::Virtual_Accept(TEXT("Gamepad_FaceButton_Bottom"));
const FKey EKeys::Virtual_Back(TEXT("Gamepad_FaceButton_Right"));
