#pragma once

#include "Extensions/UserWidgetExtension.h"
#include "MVVMViewModelBase.h"
#include "MVVMView.generated.h"

/** Binds view models to a user widget. Content gives it to a widget class with "+Extensions=MVVMView()". */
UCLASS()
class MODELVIEWVIEWMODEL_API UMVVMView : public UUserWidgetExtension
{
	GENERATED_BODY()

public:
	/** Replaces the view model of that name. Returns false for a null name. */
	bool SetViewModel(FName ViewModelName, UMVVMViewModelBase* ViewModel)
	{
		if (ViewModelName.IsNone())
		{
			return false;
		}
		ViewModels.Add(ViewModelName, ViewModel);
		return true;
	}
	/** Returns null if there is no such view model. */
	UMVVMViewModelBase* GetViewModel(FName ViewModelName) const { return ViewModels.FindRef(ViewModelName); }

private:
	UPROPERTY(Transient)
	TMap<FName, TObjectPtr<UMVVMViewModelBase>> ViewModels;
};
