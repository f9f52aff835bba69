#pragma once

// The English text of a message number, or null.
const char* pe_message_en(int number);
