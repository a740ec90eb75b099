#include "Framework/Application/SlateApplication.h"

TSharedPtr<SWidget> FSlateUser::GetFocusedWidget() const { return FocusPath.IsEmpty() ? TSharedPtr<SWidget>() : FocusPath.Last().Pin(); }

int32 FSlateUser::FindInFocusPath(const SWidget& Widget) const
{
	return FocusPath.IndexOfByPredicate([&Widget](const TWeakPtr<SWidget>& Step) { return Step.Pin().Get() == &Widget; });
}

bool FSlateUser::HasFocusedDescendants(const TSharedRef<const SWidget>& Widget) const
{
	const int32 Index = FindInFocusPath(*Widget);
	return Index != INDEX_NONE && Index < FocusPath.Num() - 1;
}

void FSlateUser::SetFocus(const TSharedRef<SWidget>& Widget, EFocusCause Cause)
{
	FocusPath.SetNum(FMath::Max(FindInFocusPath(*Widget), 0));
	FocusPath.Add(Widget);
}

TSharedRef<FSlateUser> FSlateApplication::GetOrCreateUser(int32 UserIndex)
{
	while (Users.Num() <= UserIndex)
	{
		Users.Add(MakeShared<FSlateUser>());
	}
	return Users[UserIndex];
}

void FSlateApplication::ForEachUser(TFunctionRef<void(FSlateUser&)> Visitor)
{
	for (const TSharedRef<FSlateUser>& User : Users)
	{
		Visitor(*User);
	}
}
