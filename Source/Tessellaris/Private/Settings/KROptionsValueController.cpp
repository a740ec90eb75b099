#include "Settings/KROptionsValueController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KROptionsValueController)

void UKROptionsValueController::OnOptionReverted_Implementation() {}
