#include "Settings/KRDynamicOptionsRow.h"

#include "Settings/KROptionsValueController.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRDynamicOptionsRow)

void UKRDynamicOptionsRow::OnOptionApplied()
{
	if( mValueControllerWidget )
	{
		mValueControllerWidget->OnOptionApplied();
	}
}

void UKRDynamicOptionsRow::OnOptionReverted()
{
	if( mValueControllerWidget )
	{
		mValueControllerWidget->OnOptionReverted();
	}
}
