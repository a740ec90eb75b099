#pragma once

#include "CoreMinimal.h"
#include "Input/Reply.h"
#include "UObject/ObjectMacros.h"
#include "SlateWrapperTypes.generated.h"

/** Whether a widget is drawn, takes up space and can be clicked. */
UENUM(BlueprintType)
enum class ESlateVisibility : uint8
{
	Visible,
	Collapsed,
	Hidden,
	HitTestInvisible,
	SelfHitTestInvisible,
};

/** How a slot shares the space of its panel with the others. */
UENUM(BlueprintType)
namespace ESlateSizeRule
{
	enum Type : int
	{
		Automatic,
		Fill,
	};
}

/** The space that a slot asks for. */
USTRUCT(BlueprintType)
struct UMG_API FSlateChildSize
{
	GENERATED_BODY()

	FSlateChildSize() = default;
	FSlateChildSize(ESlateSizeRule::Type InSizeRule)
		: SizeRule(InSizeRule)
	{}

	/** The slot's share, for the rule Fill. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	float Value = 1.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	TEnumAsByte<ESlateSizeRule::Type> SizeRule = ESlateSizeRule::Fill;
};

/** A widget's answer to an input event, for scripts. */
USTRUCT(BlueprintType)
struct UMG_API FEventReply
{
	GENERATED_BODY()

	FEventReply(bool bIsHandled = false)
		: NativeReply(bIsHandled ? FReply::Handled() : FReply::Unhandled())
	{}

	FReply NativeReply;
};
