/*
 * Builds, activates and feeds shader programs on OpenGL in two forms: linked GLSL programs, and
 * pairs of ARB assembly programs for when GLSL isn't supported. Shader_program::create picks the
 * class, builds it at once and returns it even if building failed, so is_valid() tells the
 * outcome. A GLSL program has one GL name and finds uniforms by name, while an ARB pair has two
 * and works with numbered parameters. GL writes values into whichever program is bound, so a
 * program has to be active when its values are set.
 */
#include "core/hal/ogl/shader_program_ogl.h"

#include "core/common/report.h"
#include "core/hal/device.h"
#include "core/hal/left_objects.h"
#include "core/hal/ogl/gl_functions.h"

#include <algorithm>
#include <cstring>

namespace Vorl_runtimecore::HAL {

namespace {

// Shaders and programs have the same two functions under different names.
bool has_succeeded(GLuint object, GLenum status, PFNGLGETSHADERIVPROC get,
                   PFNGLGETSHADERINFOLOGPROC get_log, const char* complaint) {
    GLint succeeded = GL_FALSE;
    get(object, status, &succeeded);
    if (succeeded)
        return true;
    GLint length = 0;
    get(object, GL_INFO_LOG_LENGTH, &length);
    // GL reports length 0 when there is no log, but the buffer still needs a byte for the
    // terminating null that GL writes.
    std::string log(std::max(length, 1), '\0');
    get_log(object, GLsizei(log.size()), nullptr, log.data());
    Common::report("%s: %s", complaint, log.c_str());
    return false;
}

// False if GL gives no shader object or the source doesn't compile. A shader that failed stays
// attached and goes away when build deletes the program.
bool attach_glsl_shader(GLuint program, GLenum type, const char* source) {
    const GLuint shader = glCreateShader(type);
    if (shader == 0)
        return false;
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    // Attaching has to come before glDeleteShader, which then only marks the shader, so its status
    // and log can still be read below.
    glAttachShader(program, shader);
    glDeleteShader(shader); // lives on as long as the program
    return has_succeeded(shader, GL_COMPILE_STATUS, glGetShaderiv, glGetShaderInfoLog,
                         "Error compiling shader");
}

// 0 on failure. Leaves the active program bound.
GLuint load_arb_program(GLenum target, const char* source) {
    // An error left by an earlier call would otherwise be taken for a failed load.
    clear_gl_errors();
    GLint active = 0;
    glGetProgramivARB(target, GL_PROGRAM_BINDING_ARB, &active);
    GLuint program = 0;
    glGenPrograms(1, &program);
    glBindProgram(target, program);
    glProgramString(target, GL_PROGRAM_FORMAT_ASCII_ARB, GLsizei(std::strlen(source)), source);
    const bool loaded = get_gl_error() == 0;
    glBindProgram(target, active);
    if (loaded)
        return program;
    // Rebinding the earlier program doesn't touch this string, so it still describes the
    // glProgramString call above.
    const GLubyte* log = glGetString(GL_PROGRAM_ERROR_STRING_ARB);
    Common::report("Error compiling shader: %s", log ? reinterpret_cast<const char*>(log) : "");
    glDeletePrograms(1, &program);
    return 0;
}

// Each `components` of the values go into one parameter.
template <class Value>
bool set_arb_parameters(Shader_stage stage, int index, std::span<const Value> values,
                        std::size_t components) {
    // Catches the -1 that ARB programs give as the location of a named uniform, before it could
    // turn into a huge GL index.
    if (index < 0)
        return false;
    const GLenum target =
        stage == Shader_stage::vertex ? GL_VERTEX_PROGRAM_ARB : GL_FRAGMENT_PROGRAM_ARB;
    for (std::size_t first = 0; first < values.size(); first += components) {
        // Starts as zeros so that a short group is padded. Six values from index 5 with four
        // components fill parameter 5 with the first four and parameter 6 with the last two and 0,
        // 0. Integers become floats in the copy.
        float parameter[4] = {};
        std::copy_n(&values[first], std::min(components, values.size() - first), parameter);
        glProgramLocalParameter4fv(target, index++, parameter);
    }
    return true;
}

} // namespace

std::shared_ptr<Uniform_buffer> Uniform_buffer::create(const Device_ptr&, const std::string&, int,
                                                       Usage) {
    // There are no uniform buffers here, so callers get null whatever they ask for.
    return nullptr;
}

std::shared_ptr<Shader_program> Shader_program::create(const Device_ptr& device,
                                                       const char* vertex_source,
                                                       const char* fragment_source,
                                                       const char* name) {
    std::shared_ptr<Shader_program> program;
    if (is_glsl_supported())
        program = std::make_shared<Shader_program_OGL>();
    else
        program = std::make_shared<Shader_program_ogl_arb>();
    program->build(device, vertex_source, fragment_source, name);
    return program;
}

Shader_program_OGL::~Shader_program_OGL() {
    // The lambda holds a copy of the name, not this object, so it can run after the object is
    // gone.
    if (program_gl_ != 0)
        Left_objects::free_or_leave([program = program_gl_] { glDeleteProgram(program); });
}

bool Shader_program_OGL::build(const Device_ptr&, const char* vertex_source,
                               const char* fragment_source, const char*) {
    const GLuint program = glCreateProgram();
    if (program == 0)
        return false;
    // The fragment shader isn't compiled if the vertex shader failed, so just the first complaint
    // is reported.
    if (attach_glsl_shader(program, GL_VERTEX_SHADER, vertex_source) &&
        attach_glsl_shader(program, GL_FRAGMENT_SHADER, fragment_source)) {
        glLinkProgram(program);
        if (has_succeeded(program, GL_LINK_STATUS, glGetProgramiv, glGetProgramInfoLog,
                          "Error linking program")) {
            // Stored only after linking succeeded, which is what lets is_valid() rely on a nonzero
            // name.
            program_gl_ = program;
            return true;
        }
    }
    // Reached by each failure after the program was made. It also frees the attached shaders,
    // which were already marked for deletion.
    glDeleteProgram(program);
    return false;
}

void Shader_program_OGL::activate_(const Device_ptr&) {
    glUseProgram(program_gl_);
}

bool Shader_program_OGL::deactivate(const Device_ptr& device) {
    glUseProgram(0);
    // The bind helper is told too, so that its record doesn't name a shader that GL no longer has
    // bound.
    device->get_bind_helper().un_bind_shader();
    return true;
}

int Shader_program_OGL::get_uniform_parameter_location(Shader_stage, const char* name) {
    // GL also answers -1 for a name that isn't an active uniform, and glUniform calls ignore that
    // location without an error.
    return is_valid() ? glGetUniformLocation(program_gl_, name) : -1;
}

int Shader_program_OGL::locate_uniform(Shader_stage stage, const char* name, int) {
    return get_uniform_parameter_location(stage, name);
}

bool Shader_program_OGL::set_values_(Shader_stage, int location, int components, int count,
                                     const int* values) {
    const auto set = std::array{glUniform1iv, glUniform2iv, glUniform3iv, glUniform4iv};
    // `components` has to be 1 to 4, as it picks the function, and `count` is in vectors, not
    // numbers. With 3 components and a count of 2, glUniform3iv reads six integers.
    set[components - 1](location, count, values);
    return true;
}

bool Shader_program_OGL::set_values_(Shader_stage, int location, int components, int count,
                                     const float* values) {
    const auto set = std::array{glUniform1fv, glUniform2fv, glUniform3fv, glUniform4fv};
    set[components - 1](location, count, values);
    return true;
}

bool Shader_program_OGL::set_uniform_matrix4f(const Device_ptr&, Shader_stage, int location,
                                              std::span<const float, 16> matrix) {
    // GL_FALSE means no transposing: the sixteen floats are taken column by column, as they lie in
    // memory.
    glUniformMatrix4fv(location, 1, GL_FALSE, matrix.data());
    return true;
}

void Shader_program_OGL::set_texture_(const Device_ptr& device, Shader_stage stage, int location,
                                      unsigned unit) {
    // A GLSL sampler is an integer uniform that holds the number of a texture unit, not a texture
    // name.
    set_uniform1i(device, stage, location, int(unit));
}

Shader_program_ogl_arb::~Shader_program_ogl_arb() {
    // Checked one by one, because a failed build can leave a vertex program without a fragment
    // program, and it is released here.
    for (const GLuint program : {vertex_gl_, fragment_gl_})
        if (program != 0)
            Left_objects::free_or_leave([program] { glDeletePrograms(1, &program); });
}

bool Shader_program_ogl_arb::build(const Device_ptr&, const char* vertex_source,
                                   const char* fragment_source, const char*) {
    vertex_gl_ = load_arb_program(GL_VERTEX_PROGRAM_ARB, vertex_source);
    if (vertex_gl_ != 0)
        fragment_gl_ = load_arb_program(GL_FRAGMENT_PROGRAM_ARB, fragment_source);
    return is_valid();
}

void Shader_program_ogl_arb::activate_(const Device_ptr&) {
    // An ARB program runs only while its target is enabled, so binding alone isn't enough.
    // deactivate undoes both.
    glEnable(GL_VERTEX_PROGRAM_ARB);
    glBindProgram(GL_VERTEX_PROGRAM_ARB, vertex_gl_);
    glEnable(GL_FRAGMENT_PROGRAM_ARB);
    glBindProgram(GL_FRAGMENT_PROGRAM_ARB, fragment_gl_);
}

bool Shader_program_ogl_arb::deactivate(const Device_ptr& device) {
    for (const GLenum target : {GL_VERTEX_PROGRAM_ARB, GL_FRAGMENT_PROGRAM_ARB}) {
        glBindProgram(target, 0);
        glDisable(target);
    }
    device->get_bind_helper().un_bind_shader();
    return true;
}

bool Shader_program_ogl_arb::set_values_(Shader_stage stage, int location, int components,
                                         int count, const int* values) {
    // The sign is checked before the cast, which would turn a negative count into a huge size. A
    // count of 0 sends nothing and succeeds if the location isn't negative.
    return count >= 0 &&
           set_arb_parameters(stage, location, std::span(values, std::size_t(count) * components),
                              components);
}

bool Shader_program_ogl_arb::set_values_(Shader_stage stage, int location, int components,
                                         int count, const float* values) {
    return count >= 0 &&
           set_arb_parameters(stage, location, std::span(values, std::size_t(count) * components),
                              components);
}

bool Shader_program_ogl_arb::set_uniform_matrix4f(const Device_ptr&, Shader_stage stage,
                                                  int location, std::span<const float, 16> matrix) {
    return set_parameter_array_f(stage, location, matrix);
}

bool Shader_program_ogl_arb::set_parameter_array_f(Shader_stage stage, int first_index,
                                                   std::span<const float> values) {
    // Four per parameter, so a matrix from set_uniform_matrix4f takes four in a row: at location 8
    // it fills 8 to 11.
    return set_arb_parameters(stage, first_index, values, 4);
}

bool Shader_program_ogl_arb::set_parameter_array_i(Shader_stage stage, int first_index,
                                                   std::span<const int> values) {
    return set_arb_parameters(stage, first_index, values, 4);
}

} // namespace Vorl_runtimecore::HAL
