/*
 * Answers questions about one user's focus and pointer, and keeps the application's list of users,
 * in which a user's position equals its index.
 */
#include "Framework/Application/SlateUser.h"

#include "Framework/Application/SlateApplication.h"

bool FSlateUser::HasFocusedDescendants(const TSharedRef<const SWidget>& Widget) const
{
	return GetFocusedWidget() && GetFocusedWidget().Get() != &Widget.Get() && FocusPath.ContainsWidget(&Widget.Get());
}

bool FSlateUser::SetFocus(const TSharedRef<SWidget>& Widget, EFocusCause Cause) { return FSlateApplication::Get().SetUserFocus(UserIndex, Widget, Cause); }

bool FSlateUser::IsWidgetUnderCursor(TSharedPtr<const SWidget> Widget) const
{
	// Climbs from the innermost widget through its parents. A null argument ends in false, as the
	// loop runs out.
	TSharedPtr<const SWidget> Step = WidgetUnderCursor.Pin();
	while (Step && Step != Widget)
	{
		Step = Step->GetParentWidget();
	}
	return Step.IsValid();
}

TSharedRef<FSlateUser> FSlateApplication::GetOrCreateUser(int32 UserIndex)
{
	// Fills gaps: with only user 0, index 2 adds users 1 and 2.
	while (Users.Num() <= UserIndex)
	{
		Users.Add(MakeShared<FSlateUser>(Users.Num()));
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
