#pragma once

class UClass;

/**
 * Lets the next objects of a content class have all values of its default object. Call it when you change these: with its first object, the class remembers
 * which of them differ from those of its native base, and copies only them.
 */
COREUOBJECT_API void FollowChangedDefaults(UClass& Class);
