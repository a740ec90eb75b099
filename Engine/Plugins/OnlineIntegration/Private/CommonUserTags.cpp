/*
 * Defines the native tag Online.Error, which registers itself when constructed.
 */
#include "CommonUserTags.h"

const FNativeGameplayTag FCommonUserTags::OnlineError(
	FName(), UE_MODULE_NAME, TEXT("Online.Error"), TEXT(""), ENativeGameplayTagToken::PRIVATE_USE_MACRO_INSTEAD);
