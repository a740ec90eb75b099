#pragma once

#include "CoreMinimal.h"
#include "Types/SlateEnums.h"
#include "UObject/Object.h"
#include "UObject/WeakObjectPtr.h"
#include "WidgetNavigation.generated.h"

class UWidget;

DECLARE_DYNAMIC_DELEGATE_RetVal_OneParam(UWidget*, FCustomWidgetNavigationDelegate, EUINavigation, Navigation);

/** What happens when a key would move the focus out of a widget in one direction. */
USTRUCT(BlueprintType)
struct UMG_API FWidgetNavigationData
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Navigation)
	EUINavigationRule Rule = EUINavigationRule::Escape;

	/** The widget that gets the focus, for the rule Explicit. */
	UPROPERTY()
	TWeakObjectPtr<UWidget> Widget;

	/** The function that chooses the widget, for the rules Custom and CustomBoundary. */
	UPROPERTY()
	FCustomWidgetNavigationDelegate CustomDelegate;
};

/** The navigation rules of one widget. */
UCLASS()
class UMG_API UWidgetNavigation : public UObject
{
	GENERATED_BODY()

public:
	/** Returns null if the value is not a direction. */
	FWidgetNavigationData* GetNavigationData(EUINavigation Nav);

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Navigation)
	FWidgetNavigationData Up;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Navigation)
	FWidgetNavigationData Down;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Navigation)
	FWidgetNavigationData Left;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Navigation)
	FWidgetNavigationData Right;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Navigation)
	FWidgetNavigationData Next;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Navigation)
	FWidgetNavigationData Previous;
};
